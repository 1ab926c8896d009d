import { useState } from 'react';
import { Text } from 'react-native';
import { authService } from '@/api/auth-service';
import { makeStyles } from '@/ui/theme/make-styles';
import { AuthPage } from './auth-page';
import { CODE_LENGTH } from './code-input';
import { EmailCodeStep } from './email-code-step';
import { AuthScreenHeader } from './form-pieces';
import { RegistrationForm } from './registration-form';

/** A new person: first the e-mail address, then the profile. */
export function ActivateInviteScreen() {
  const styles = useStyles();
  const [email, setEmail] = useState<string | null>(null);
  if (email) return <RegistrationForm email={email} />;
  return (
    <AuthPage>
      <AuthScreenHeader
        title="Создать аккаунт"
        subtitle="Присоединяйтесь к своему пространству возможностей."
      />
      <EmailCodeStep
        requestCode={(address) => authService.requestEmailVerification({ email: address })}
        cooldownSeconds={60}
        heedsServerWait
        sentToast="Код отправлен на почту. Если письма нет во входящих — загляните в папку «Спам»."
        resendHint="Отправить код ещё раз можно кнопкой справа"
        spamHint="Если письма нет во входящих, проверьте папку «Спам» (или «Нежелательная почта») — оно могло попасть туда."
        intro={
          <Text style={styles.intro}>
            Укажите email — мы пришлём код из {CODE_LENGTH} цифр. Без подтверждения почты регистрация
            недоступна.
          </Text>
        }
        onConfirmed={setEmail}
      />
    </AuthPage>
  );
}

const useStyles = makeStyles((colors) => ({
  intro: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
