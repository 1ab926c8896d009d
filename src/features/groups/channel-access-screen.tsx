import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { type ComponentProps, useState } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { FieldSection } from '@/features/auth/field-section';
import { FormScreen } from '@/features/communities/forms/form-screen';
import { shareLink } from '@/features/people/share-link';
import { isSpaceManager, nonGlobalSpaceId } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import { useSpacesStore } from '@/store/spaces-store';
import { Button } from '@/ui/button';
import { Card } from '@/ui/cards';
import { LoadError, LoadingPlaceholder } from '@/ui/loading-placeholder';
import { ModalCard } from '@/ui/modal-card';
import { pressFade, pressFill } from '@/ui/press-fill';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { useCopy } from '@/ui/use-copy';
import { ChannelNameField } from './forms/channel-name-field';
import { channelLink, stripScheme } from './forms/channel-names';
import { useChannelAccess } from './forms/use-channel-access';

type Access = ReturnType<typeof useChannelAccess>;

/** Settings for who can find a channel, its link, and whether admins approve new members. */
export function ChannelAccessScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const access = useChannelAccess();
  const { chatId, isNew, channel } = access;
  const continueButton = {
    label: 'Продолжить',
    onPress: () => router.replace({ pathname: '/chats/[chatId]', params: { chatId } }),
  };
  return (
    <FormScreen
      title={isNew ? 'Новый канал' : 'Настройки канала'}
      pageTitle={isNew ? '' : 'Настройки канала'}
      headerRight={access.isSaving ? <ActivityIndicator size="small" color={colors.accent} /> : null}
      error={access.error}
      button={isNew && channel ? continueButton : undefined}
    >
      {channel ? (
        <>
          {isNew ? <CreatedBanner isPublic={channel.isOpen === true} /> : null}
          <KindSection access={access} />
          <NameSection access={access} />
          {access.link ? <LinkButtons link={access.link} /> : <LoadError {...access.inviteLoadError} />}
          {channel.isOpen ? <InviteToSpace channel={channel} /> : null}
          <JoinRequestsCard access={access} />
          <Card>
            <SettingsRow
              title="Комментарии к постам"
              subtitle="Под каждым постом появится кнопка, чтобы подписчики могли его обсудить"
              right={
                <Toggle
                  accessibilityLabel="Комментарии к постам"
                  disabled={access.isSaving}
                  value={channel.discussionsEnabled === true}
                  onValueChange={(discussionsEnabled) => access.change({ discussionsEnabled })}
                />
              }
            />
          </Card>
        </>
      ) : (
        <LoadingPlaceholder {...access.loadError} style={styles.waiting} />
      )}
    </FormScreen>
  );
}

function CreatedBanner({ isPublic }: { isPublic: boolean }) {
  const styles = useStyles();
  return (
    <View style={styles.created}>
      <Text style={styles.party}>🎉</Text>
      <Text style={styles.createdTitle}>
        {isPublic ? 'Публичный канал создан' : 'Приватный канал создан'}
      </Text>
      <Text style={styles.createdText}>Теперь его можно настроить</Text>
    </View>
  );
}

function KindSection({ access: { channel, link, isSaving, change } }: { access: Access }) {
  const styles = useStyles();
  const isPublic = channel?.isOpen === true;
  const choose = (isOpen: boolean) => {
    if (isOpen !== isPublic && !isSaving) change({ isOpen });
  };
  return (
    <FieldSection label="Тип канала">
      <Card divided>
        <TypeOption
          selected={!isPublic}
          title="Приватный"
          subtitle="Канал доступен только по ссылке"
          onPress={() => choose(/* isOpen */ false)}
        />
        <TypeOption
          selected={isPublic}
          title="Публичный"
          subtitle="Канал можно найти в поиске"
          onPress={() => choose(/* isOpen */ true)}
        />
        <View style={styles.linkBox}>
          <Text style={styles.link} numberOfLines={1}>
            {link ?? (isPublic ? 'Придумайте ник — появится ссылка' : 'Загружаем ссылку…')}
          </Text>
          <Text style={styles.linkKind}>
            {isPublic ? 'Публичная ссылка на канал' : 'Ссылка-приглашение в ваш канал'}
          </Text>
        </View>
      </Card>
    </FieldSection>
  );
}

interface TypeOptionProps {
  selected: boolean;
  title: string;
  subtitle: string;
  onPress(): void;
}

function TypeOption({ selected, title, subtitle, onPress }: TypeOptionProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFill(styles.option, colors.fillSubtle)}
      accessibilityRole="radio"
      aria-checked={selected}
      onPress={onPress}
    >
      <View style={styles.mark}>
        {selected ? <Feather name="check" size={20} color={colors.accent} /> : null}
      </View>
      <View style={styles.optionTexts}>
        <Text style={styles.optionTitle}>{title}</Text>
        <Text style={styles.optionSubtitle}>{subtitle}</Text>
      </View>
    </Pressable>
  );
}

function NameSection({ access }: { access: Access }) {
  const { channel } = access;
  const canSave = access.isNameChanged && access.nameStatus === 'available';
  return (
    <FieldSection label="Ник канала">
      <ChannelNameField
        name={access.name}
        onChange={access.setName}
        status={access.nameStatus}
        hint={
          !channel?.isOpen
            ? 'Закрытый канал открывается только по ссылке-приглашению выше'
            : nonGlobalSpaceId(channel)
              ? 'По нику подписаться могут только участники пространства'
              : `Публичная ссылка на канал: ${stripScheme(channelLink('ник'))}`
        }
        availableText={access.isNameChanged ? 'Ник свободен' : null}
      >
        {canSave ? <SaveNameButton disabled={access.isSaving} onPress={access.saveName} /> : null}
      </ChannelNameField>
    </FieldSection>
  );
}

function SaveNameButton(props: { disabled: boolean; onPress(): void }) {
  return <Button label="Сохранить ник" style={useStyles().saveName} {...props} />;
}

function LinkButtons({ link }: { link: string }) {
  const styles = useStyles();
  const { copied, copy } = useCopy(link);
  return (
    <View style={styles.buttons}>
      <ActionButton icon="copy" label={copied ? 'Скопировано' : 'Скопировать'} onPress={() => void copy()} />
      <ActionButton icon="share-2" label="Поделиться" onPress={() => void shareLink(link)} />
    </View>
  );
}

/** The public link admits only members of the channel's space; others need an invitation to the space. */
function InviteToSpace({ channel }: { channel: ConversationDetail }) {
  const router = useRouter();
  const spaceId = nonGlobalSpaceId(channel);
  const space = useSpacesStore(({ spaces }) => spaces.find(({ id }) => id === spaceId));
  if (!space || !isSpaceManager(space)) return null;
  return (
    <Card>
      <SettingsRow
        title="Пригласить в пространство"
        subtitle="По публичной ссылке подписаться могут только его участники"
        chevron
        onPress={() => router.push({ pathname: '/space/add-member', params: { spaceId: space.id } })}
      />
    </Card>
  );
}

interface ActionButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  onPress(): void;
}

function ActionButton({ icon, label, onPress }: ActionButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable style={pressFade(styles.action)} accessibilityRole="button" onPress={onPress}>
      <Feather name={icon} size={18} color={colors.accent} />
      <Text style={styles.actionText}>{label}</Text>
    </Pressable>
  );
}

function JoinRequestsCard({ access }: { access: Access }) {
  const [isDialogOpen, setDialogOpen] = useState(false);
  const { channel, isSaving, change } = access;
  const toggleJoinRequests = (joinRequestsEnabled: boolean) => {
    if (!joinRequestsEnabled && channel?.pendingJoinRequestCount) setDialogOpen(true);
    else change({ joinRequestsEnabled });
  };
  return (
    <Card>
      <SettingsRow
        title="Заявки на вступление"
        subtitle="Подписаться на канал получится только после одобрения заявки администратором"
        right={
          <Toggle
            accessibilityLabel="Заявки на вступление"
            disabled={isSaving}
            value={channel?.joinRequestsEnabled === true}
            onValueChange={toggleJoinRequests}
          />
        }
      />
      {isDialogOpen ? (
        <StopRequestsDialog
          onClose={() => setDialogOpen(false)}
          onConfirm={() => {
            setDialogOpen(false);
            access.approveAllAndStopRequests();
          }}
        />
      ) : null}
    </Card>
  );
}

function StopRequestsDialog({ onClose, onConfirm }: { onClose(): void; onConfirm(): void }) {
  const styles = useStyles();
  return (
    <ModalCard onRequestClose={onClose} onPressOutside={onClose} style={styles.dialog}>
      <Text style={styles.dialogTitle} accessibilityRole="header">
        Отключить заявки?
      </Text>
      <Text style={styles.dialogText}>
        Пользователи, которые ждут одобрения заявки, сразу станут подписчиками канала
      </Text>
      <Button label="Одобрить все и отключить" onPress={onConfirm} />
      <Button label="Не отключать" onPress={onClose} variant="quiet" />
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  waiting: { marginTop: 40 },
  created: { alignItems: 'center', gap: 4 },
  party: { fontSize: 48, lineHeight: 58 },
  createdTitle: { color: colors.text, fontSize: 20, lineHeight: 26, fontWeight: '700', textAlign: 'center' },
  createdText: { color: colors.textSecondary, fontSize: 15, lineHeight: 20 },
  linkBox: { gap: 2, paddingHorizontal: 16, paddingVertical: 12 },
  link: { color: colors.accent, fontSize: 15, lineHeight: 20 },
  linkKind: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  option: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 11 },
  mark: { width: 20 },
  optionTexts: { flex: 1, gap: 1 },
  optionTitle: { color: colors.text, fontSize: 16, lineHeight: 21 },
  optionSubtitle: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  saveName: { marginTop: 10 },
  buttons: { flexDirection: 'row', gap: 10 },
  action: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    minHeight: 46,
    borderRadius: 14,
    backgroundColor: colors.fillSubtle,
  },
  actionText: { color: colors.accent, fontSize: 15, fontWeight: '600' },
  dialog: { gap: 12 },
  dialogTitle: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  dialogText: { marginBottom: 4, color: colors.textSecondary, fontSize: 15, lineHeight: 20 },
}));
