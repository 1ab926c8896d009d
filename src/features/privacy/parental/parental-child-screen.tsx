import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { MiniAppUserPicker } from '@/features/bots/mini-app-user-picker';
import { getAvatarColor, getDisplayName, personSubtitle, resolveAvatarUri } from '@/model/people';
import type { MiniAppUsersRequest } from '@/model/types/bots';
import type { MessagesMode } from '@/model/types/parental';
import { Avatar } from '@/ui/avatar';
import { ChoiceSheet } from '@/ui/choice-sheet';
import { LoadError } from '@/ui/loading-placeholder';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { useConfirm } from '@/ui/use-confirm';
import { ApprovalSections } from './approval-sections';
import { GuardiansSection } from './guardians-section';
import { MESSAGES_MODE_HINT, MESSAGES_MODE_LABEL } from './messages-modes';
import { useParentalStyles } from './parental-styles';
import { TextRow } from './text-row';
import { type ChildPage, useChild } from './use-child';

const MODES: MessagesMode[] = ['APPROVAL', 'STRICT', 'CONTACTS_ONLY', 'EVERYONE'];
const MODE_CHOICES = MODES.map((value) => ({
  value,
  label: MESSAGES_MODE_LABEL[value],
  hint: MESSAGES_MODE_HINT[value],
}));

/** Lets a parent manage one child's account. */
export function ParentalChildScreen() {
  const { childId } = useLocalSearchParams<{ childId: string }>();
  return <ChildDetails key={childId} childId={childId} />;
}

function ChildDetails({ childId }: { childId: string }) {
  const { colors } = useTheme();
  const page = useChild(childId);
  const [isChoosingMode, setChoosingMode] = useState(false);
  const confirmDialog = useConfirm();
  const [userPickerRequest, setUserPickerRequest] = useState<MiniAppUsersRequest | null>(null);
  const { child } = page;
  const confirmUnlink = () =>
    confirmDialog.ask({
      title: 'Снять родительский контроль?',
      message:
        'Вы уверены? Ограничения перестанут действовать, а ребёнок пропадёт из списка у всех родителей. Вернуть контроль можно будет только заново добавив аккаунт.',
      cancelLabel: 'Отменить',
      confirmLabel: 'Снять',
      destructive: true,
      onConfirm: page.unlink,
    });
  return (
    <>
      <SettingsPage
        title={child ? getDisplayName(child.user) : 'Ребёнок'}
        overlay={
          isChoosingMode && page.settings ? (
            <ChoiceSheet
              title="Кто может писать"
              choices={MODE_CHOICES}
              chosen={page.settings.messagesMode}
              onChoose={(mode) => {
                setChoosingMode(false);
                void page.change('messagesMode', mode);
              }}
              onClose={() => setChoosingMode(false)}
            />
          ) : (
            confirmDialog.element
          )
        }
      >
        <LoadError {...page.loadError} />
        <ChildProfile page={page} />
        <CommunicationSection page={page} onChooseMode={() => setChoosingMode(true)} />
        <GlobalSpaceSection page={page} />
        <ApprovalSections page={page} />
        <GuardiansSection
          page={page}
          onShare={() => child && setUserPickerRequest(createUserPickerRequest(childId, child.guardians))}
        />
        {child?.myRole === 'OWNER' ? (
          <SettingsSection hint="В 18 лет контроль снимается автоматически.">
            <SettingsRow
              title="Снять родительский контроль"
              titleColor={colors.danger}
              disabled={page.busy.has('guardians')}
              onPress={confirmUnlink}
            />
          </SettingsSection>
        ) : null}
      </SettingsPage>
      <MiniAppUserPicker
        request={userPickerRequest}
        onDone={(users) => {
          setUserPickerRequest(null);
          if (users?.length) void page.share(users.map(({ id }) => id));
        }}
      />
    </>
  );
}

const createUserPickerRequest = (childId: string, guardians: { id: string }[]): MiniAppUsersRequest => ({
  maxQuantity: 3,
  title: 'Поделиться родительским контролем',
  buttonText: 'Поделиться',
  excludeUserIds: [childId, ...guardians.map(({ id }) => id)],
});

function ChildProfile({ page: { child } }: { page: ChildPage }) {
  const name = child && getDisplayName(child.user);
  return (
    <SettingsSection>
      {child && name ? (
        <SettingsRow
          leading={
            <Avatar
              size={48}
              name={name}
              color={getAvatarColor(child.user.id)}
              uri={resolveAvatarUri(child.user)}
            />
          }
          title={name}
          subtitle={personSubtitle(child.user, child.user.email)}
        />
      ) : (
        <TextRow />
      )}
    </SettingsSection>
  );
}

function CommunicationSection({ page, onChooseMode }: { page: ChildPage; onChooseMode(): void }) {
  const styles = useParentalStyles();
  const mode = page.settings?.messagesMode;
  const isSaving = page.isSaving('messagesMode');
  const modeLabel = mode && !isSaving ? <Text style={styles.value}>{MESSAGES_MODE_LABEL[mode]}</Text> : null;
  return (
    <SettingsSection accentLabel label="Общение" hint={mode && MESSAGES_MODE_HINT[mode]}>
      <SettingsRow
        title="Кто может писать"
        busy={isSaving}
        disabled={!mode}
        chevron={mode !== undefined}
        right={mode ? modeLabel : <SkeletonBar width={80} />}
        onPress={onChooseMode}
      />
      <SettingsRow title="Звонки" subtitle="Только родители и контакты" />
      <SettingsRow title="Боты и мини-приложения" subtitle="Только из ваших пространств" />
    </SettingsSection>
  );
}

function GlobalSpaceSection({ page }: { page: ChildPage }) {
  return (
    <SettingsSection
      accentLabel
      label="Пространства"
      hint="Чтобы ребёнок попал в ваше пространство, добавьте его в участники этого пространства, как любого человека (Пространства → ваше пространство → «Добавить участника»). Внутри такого пространства у ребёнка нет ограничений: он видит его участников, переписывается с ними, пользуется ботами и каналами пространства. Убрать ребёнка из пространства можно там же."
    >
      <SettingsRow
        title="Глобальное пространство"
        subtitle="Переписка с разрешёнными людьми, без ботов"
        right={
          page.settings ? (
            <Toggle
              accessibilityLabel="Глобальное пространство"
              disabled={page.isSaving('globalSpaceAllowed')}
              value={page.settings.globalSpaceAllowed}
              onValueChange={(isOn) => void page.change('globalSpaceAllowed', isOn)}
            />
          ) : (
            <SkeletonBar width={48} />
          )
        }
      />
    </SettingsSection>
  );
}
