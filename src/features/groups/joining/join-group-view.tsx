import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { decryptGroupDescription } from '@/crypto/metadata';
import { getJoinErrorMessage } from '@/features/communities/joining/join-error-message';
import { formatSubscriberCount } from '@/model/count-texts';
import { ApiError } from '@/session/api-client';
import { useConversationListStore } from '@/store/conversation-list-store';
import type { JoinPreview } from '@/store/layout-store';
import { Avatar } from '@/ui/avatar';
import { useGoBack, useReplaceScreen } from '@/ui/back-button';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { useWidePaneStore } from '@/ui/wide-layout';
import { formatInviteMemberCount, GROUP_NOT_FOUND_TEXTS, JOIN_FAILED_TEXTS } from './join-texts';
import { joinListedGroup } from './open-groups';

interface JoinGroupViewProps {
  preview: JoinPreview;
  /** Displayed in the right pane of a wide window. */
  embedded?: boolean;
}

const CHANNEL_TEXTS = {
  name: 'Канал',
  kind: 'Публичный канал',
  about: 'О канале',
  defaultDescription: 'Подпишитесь, чтобы получать посты канала и обсуждать их в комментариях.',
  locked: 'Подпишитесь на канал, чтобы читать посты и комментировать',
  join: 'Подписаться',
  failed: JOIN_FAILED_TEXTS.channel,
  notFound: GROUP_NOT_FOUND_TEXTS.channel,
  accessDenied: 'Канал закрыт или находится в пространстве, где вас нет',
  formatCount: (count: number) => `Канал · ${formatSubscriberCount(count)}`,
};
const GROUP_TEXTS: typeof CHANNEL_TEXTS = {
  name: 'Группа',
  kind: 'Открытая группа',
  about: 'О группе',
  defaultDescription:
    'Любой может вступить в эту группу без приглашения. После вступления вы увидите новые сообщения и сможете писать.',
  locked: 'Чтобы начать переписываться, вступите в группу',
  join: 'Вступить',
  failed: JOIN_FAILED_TEXTS.group,
  notFound: GROUP_NOT_FOUND_TEXTS.group,
  accessDenied: JOIN_FAILED_TEXTS.group, // only offered within its space, so it was closed in the meantime
  formatCount: (count) => `Открытая группа · ${formatInviteMemberCount(count)}`,
};

export function JoinGroupView({ preview, embedded = false }: JoinGroupViewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { chatId, avatarRef, memberCount } = preview;
  const texts = preview.isChannel === '1' ? CHANNEL_TEXTS : GROUP_TEXTS;
  const name = preview.title?.trim() || texts.name;
  const description = useDescription(preview) || texts.defaultDescription;
  const { status, failure, join, close } = useJoin(chatId, embedded, texts);
  return (
    <View style={styles.screen}>
      {embedded ? <PhoneScreenHeader title="Вступление" onBack={close} /> : null}
      <View style={styles.chat}>
        <ChatWallpaper />
        <ScrollView contentContainerStyle={styles.middle}>
          <View style={styles.card}>
            <Avatar size={96} name={name} color={colors.notificationIcon} uri={avatarRef || null} />
            <Text style={styles.name}>{name}</Text>
            <Text style={styles.count}>
              {memberCount ? texts.formatCount(Number(memberCount)) : texts.kind}
            </Text>
            <View style={styles.divider} />
            <Text style={styles.about}>{texts.about}</Text>
            <Text style={styles.text}>{description}</Text>
            {status === 'pending' ? (
              <Text style={styles.text}>
                Заявка отправлена. Вы попадёте внутрь, когда администратор её одобрит.
              </Text>
            ) : null}
            <ErrorLine text={failure} style={styles.error} />
          </View>
        </ScrollView>
      </View>
      <View style={[styles.footer, { paddingBottom: bottom + 12 }]}>
        {status === 'pending' ? (
          <Button label="Готово" onPress={close} />
        ) : (
          <>
            <View style={styles.locked}>
              <Feather name="lock" size={16} color={colors.textSecondary} />
              <Text style={styles.lockedText}>{texts.locked}</Text>
            </View>
            <Button label={texts.join} busy={status === 'busy'} onPress={() => void join()} />
          </>
        )}
      </View>
    </View>
  );
}

/** Returns the description from the preview, or decrypts it. Empty if there is none. */
function useDescription({ chatId, description, descriptionCiphertext }: JoinPreview): string {
  const [decrypted, setDecrypted] = useState('');
  useEffect(() => {
    setDecrypted('');
    if (!chatId || !descriptionCiphertext || description) return;
    let isCurrent = true;
    decryptGroupDescription(chatId, descriptionCiphertext).then(
      (text) => isCurrent && setDecrypted(text ?? ''),
      () => {}, // the preview works without a description
    );
    return () => {
      isCurrent = false;
    };
  }, [chatId, description, descriptionCiphertext]);
  return description?.trim() || decrypted.trim();
}

function useJoin(chatId: string | undefined, embedded: boolean, texts: typeof CHANNEL_TEXTS) {
  const goBack = useGoBack();
  const replaceScreen = useReplaceScreen();
  const [status, setStatus] = useState<'idle' | 'busy' | 'pending'>('idle');
  const [failure, setFailure] = useState<string | null>(null);
  const pane = useWidePaneStore.getState();

  const join = async () => {
    if (!chatId || status === 'busy') return;
    setStatus('busy');
    setFailure(null);
    try {
      if ((await joinListedGroup(chatId)) === 'pending') return setStatus('pending');
      void useConversationListStore.getState().syncFromServer({ full: true });
      if (!embedded) replaceScreen({ pathname: '/chats/[chatId]', params: { chatId } });
      else if (useWidePaneStore.getState().joinPreview?.chatId === chatId) pane.select(chatId);
    } catch (error) {
      setStatus('idle');
      const isAccessDenied = error instanceof ApiError && error.status === 403;
      setFailure(
        getJoinErrorMessage(error, isAccessDenied ? texts.accessDenied : texts.failed, texts.notFound),
      );
    }
  };
  return { status, failure, join, close: embedded ? pane.clear : goBack };
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  chat: { flex: 1, backgroundColor: colors.chatBackground },
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 20 },
  card: {
    width: '100%',
    maxWidth: 360,
    alignItems: 'center',
    gap: 6,
    padding: 20,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  name: {
    marginTop: 8,
    color: colors.text,
    fontSize: 20,
    lineHeight: 26,
    fontWeight: '700',
    textAlign: 'center',
  },
  count: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  divider: { alignSelf: 'stretch', height: 1, marginVertical: 8, backgroundColor: colors.divider },
  about: {
    alignSelf: 'stretch',
    color: colors.textSecondary,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
  },
  text: { alignSelf: 'stretch', color: colors.text, fontSize: 15, lineHeight: 21 },
  error: { textAlign: 'center' },
  footer: { gap: 10, paddingHorizontal: 16, paddingTop: 12, backgroundColor: colors.surface },
  locked: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  lockedText: { flexShrink: 1, color: colors.textSecondary, fontSize: 14, lineHeight: 19 },
}));
