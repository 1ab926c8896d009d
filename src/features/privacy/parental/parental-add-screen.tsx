import { useLocalSearchParams } from 'expo-router';
import { AuthErrorBanner } from '@/features/auth/form-controls';
import type { ParentalChild } from '@/model/types/parental';
import { toast } from '@/store/toast';
import { useReplaceScreen } from '@/ui/back-button';
import { SettingsPage } from '@/ui/settings-page';
import { useRequest } from '@/ui/use-request';
import { ChildEmailSection } from './child-email-section';
import { ChildRegistrationSections } from './child-registration-sections';
import { useChildEmail } from './use-child-email';
import { useChildRegistration } from './use-child-registration';

/** Registers an account for a child, or links an existing one. */
export function ParentalAddScreen() {
  const replaceScreen = useReplaceScreen();
  const isLinking = useLocalSearchParams<{ mode?: string }>().mode === 'link';
  const request = useRequest();
  const showAddedChild = (child: ParentalChild, successText: string) => {
    toast(successText);
    replaceScreen({ pathname: '/profile/parental-child', params: { childId: child.user.id } });
  };
  const onLinked = (child: ParentalChild) => showAddedChild(child, 'Аккаунт привязан');
  const onRegistered = (child: ParentalChild) =>
    showAddedChild(child, 'Аккаунт создан. Пароль отправлен ребёнку на почту.');
  const childEmail = useChildEmail(request, isLinking ? onLinked : null);
  const registration = useChildRegistration(
    request,
    childEmail.confirmedEmail,
    onRegistered,
    childEmail.markExpired,
  );

  return (
    <SettingsPage title={isLinking ? 'Привязать аккаунт' : 'Добавить ребёнка'} error={request.error}>
      <AuthErrorBanner message={request.error} />
      <ChildEmailSection childEmail={childEmail} busy={request.isBusy} isLinking={isLinking} />
      {isLinking ? null : (
        <ChildRegistrationSections
          form={registration}
          isEmailConfirmed={childEmail.confirmedEmail !== null}
          busy={request.isBusy}
        />
      )}
    </SettingsPage>
  );
}
