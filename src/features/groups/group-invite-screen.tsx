import { useLocalSearchParams, useRouter } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { acceptGroupInviteLink, getGroupInviteLinkByToken } from '@/api/group-invites-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import { stashPendingInvite } from '@/features/chat-list/pending-invite';
import type { GroupInvitePreview, JoinStatus } from '@/model/types/groups';
import { ApiError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { WideButton } from '@/ui/wide-button';
import { NO_CONNECTION } from './conversation-errors';
import { formatSubscriberCount } from './count-texts';
import { memberCountText } from './join-texts';

type Invite = GroupInvitePreview & { name: string };
type Failure = 'invalid' | 'offline';

/** Where an invite link leads. */
export function GroupInviteScreen() {
  const styles = useStyles();
  const { token } = useLocalSearchParams<{ token?: string }>();
  const session = useAuthStore((state) => state.status);
  return (
    <View style={styles.screen}>
      {!token ? (
        <Text style={styles.error}>Ссылка повреждена</Text>
      ) : session === 'bootstrapping' ? (
        <ActivityIndicator />
      ) : session === 'unauthenticated' ? (
        <SignInFirst token={token} />
      ) : (
        <Invitation key={token} token={token} />
      )}
    </View>
  );
}

function SignInFirst({ token }: { token: string }) {
  const styles = useStyles();
  const router = useRouter();
  const signIn = () => {
    stashPendingInvite({ kind: 'group', token });
    router.push('/login');
  };
  return (
    <>
      <Text style={styles.text}>Войдите в аккаунт, чтобы принять приглашение</Text>
      <WideButton label="Войти" style={styles.button} onPress={signIn} />
    </>
  );
}

function Invitation({ token }: { token: string }) {
  const styles = useStyles();
  const [tries, setTries] = useState(0);
  const [invite, setInvite] = useState<Invite | null>(null);
  const [failure, setFailure] = useState<Failure | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new try asks again
  useEffect(() => {
    let isCurrent = true;
    setFailure(null);
    loadInvite(token).then(
      (found) => isCurrent && setInvite(found),
      (error) =>
        isCurrent && setFailure(error instanceof ApiError && error.status === 404 ? 'invalid' : 'offline'),
    );
    return () => {
      isCurrent = false;
    };
  }, [token, tries]);

  if (failure === 'invalid') return <Text style={styles.error}>Ссылка недействительна или отозвана</Text>;
  if (failure) {
    return (
      <>
        <Text style={styles.error}>{NO_CONNECTION}</Text>
        <WideButton label="Повторить" style={styles.button} onPress={() => setTries(tries + 1)} />
      </>
    );
  }
  if (!invite) return <ActivityIndicator />;
  if (invite.revokedAt) return <Text style={styles.error}>Эта ссылка была отозвана</Text>;
  return <InviteCard token={token} invite={invite} />;
}

async function loadInvite(token: string): Promise<Invite> {
  const preview = await getGroupInviteLinkByToken(token);
  const { conversationId, groupTitle, groupTitleCiphertext } = preview;
  const opened = groupTitleCiphertext
    ? await decryptGroupTitle(conversationId, groupTitleCiphertext).catch(() => null)
    : null;
  return { ...preview, name: opened?.trim() || groupTitle?.trim() || 'Группа' };
}

function InviteCard({ token, invite }: { token: string; invite: Invite }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { name, isChannel, memberCount } = invite;
  return (
    <View style={styles.card}>
      <Avatar size={56} name={name} color={colors.notificationIcon} uri={invite.groupAvatarRef} />
      <Text style={styles.kind}>{isChannel ? 'Приглашение в канал' : 'Приглашение в группу'}</Text>
      <Text style={styles.name}>{name}</Text>
      <Text style={styles.count}>
        {isChannel ? formatSubscriberCount(memberCount) : memberCountText(memberCount)}
      </Text>
      <Ending token={token} invite={invite} />
    </View>
  );
}

/** A member goes in, who has asked waits, and everybody else decides. */
function Ending({ token, invite }: { token: string; invite: Invite }) {
  const styles = useStyles();
  const router = useRouter();
  const { conversationId, isChannel } = invite;
  const [answer, setAnswer] = useState<JoinStatus | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const toChats = () => router.replace('/(tabs)/chats');

  const join = async () => {
    setBusy(true);
    setFailed(false);
    try {
      setAnswer(await acceptGroupInviteLink(token));
      void useSpacesStore.getState().refresh();
      void useConversationListStore.getState().syncFromServer();
    } catch {
      setFailed(true);
    }
    setBusy(false);
  };

  if (invite.alreadyMember || answer === 'joined') {
    const words = isChannel
      ? ['Вы подписались на канал', 'Вы уже подписаны на этот канал', 'Перейти в канал']
      : ['Вы вступили в группу', 'Вы уже состоите в этой группе', 'Перейти в группу'];
    const enter = () => router.replace({ pathname: '/chats/[chatId]', params: { chatId: conversationId } });
    return (
      <EndingText text={words[answer === 'joined' ? 0 : 1]!}>
        <WideButton label={words[2]!} style={styles.button} onPress={enter} />
      </EndingText>
    );
  }
  if (invite.joinRequestPending || answer === 'pending') {
    return (
      <EndingText text="Заявка отправлена. Вы попадёте внутрь, когда администратор её одобрит.">
        <WideButton label="Готово" style={styles.button} onPress={toChats} />
      </EndingText>
    );
  }
  const accept = invite.joinRequestsEnabled ? 'Подать заявку' : isChannel ? 'Подписаться' : 'Вступить';
  return (
    <>
      {hasFailed ? (
        <Text style={styles.error} accessibilityRole="alert">
          {isChannel ? 'Не удалось подписаться на канал' : 'Не удалось вступить в группу'}
        </Text>
      ) : null}
      <View style={styles.choice}>
        <WideButton label="Отказаться" quiet disabled={isBusy} style={styles.half} onPress={toChats} />
        <WideButton label={accept} busy={isBusy} style={styles.half} onPress={() => void join()} />
      </View>
    </>
  );
}

function EndingText({ text, children }: { text: string; children: ReactNode }) {
  return (
    <>
      <Text style={useStyles().text}>{text}</Text>
      {children}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: colors.background,
  },
  card: {
    width: '100%',
    maxWidth: 400,
    alignItems: 'center',
    gap: 8,
    padding: 24,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  kind: {
    marginTop: 6,
    color: colors.textSecondary,
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    letterSpacing: 0.6,
    textTransform: 'uppercase',
  },
  name: { color: colors.text, fontSize: 20, lineHeight: 26, fontWeight: '700', textAlign: 'center' },
  count: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  text: { marginTop: 8, color: colors.text, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  error: { color: colors.danger, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { alignSelf: 'center', minWidth: 200, paddingHorizontal: 24, marginTop: 8 },
  choice: { alignSelf: 'stretch', flexDirection: 'row', gap: 10, marginTop: 12 },
  half: { flex: 1 },
}));
