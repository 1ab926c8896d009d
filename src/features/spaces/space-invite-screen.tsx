import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { acceptSpaceInviteLink, getSpaceInviteLinkByToken } from '@/api/space-invites-api';
import { stashPendingInvite } from '@/features/chat-list/pending-invite';
import { NO_CONNECTION } from '@/features/groups/conversation-errors';
import type { SpaceInvitePreview } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { WideButton } from '@/ui/wide-button';
import { nameOfInvitedSpace, showJoinedSpace } from './joining/invited-space';
import { isSpaceLimitReachedError, SPACE_LIMIT_MESSAGE } from './space-limits';

type Invite = SpaceInvitePreview & { name: string };
type Failure = 'invalid' | 'offline';

/** Where a space's invite link leads. */
export function SpaceInviteScreen() {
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
    stashPendingInvite({ kind: 'space', token });
    router.push('/login');
  };
  return (
    <>
      <Text style={styles.text}>Войдите в аккаунт, чтобы принять приглашение</Text>
      <WideButton label="Войти" style={styles.button} onPress={signIn} />
    </>
  );
}

async function loadInvite(token: string): Promise<Invite> {
  const preview = await getSpaceInviteLinkByToken(token);
  return { ...preview, name: await nameOfInvitedSpace(preview) };
}

/** A server in trouble, or one that was asked too often, says nothing about the link. */
const failureOf = (error: unknown): Failure =>
  error instanceof ApiError && error.status >= 400 && error.status < 500 && error.status !== 429
    ? 'invalid'
    : 'offline';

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
      (error) => isCurrent && setFailure(failureOf(error)),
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

function InviteCard({ token, invite }: { token: string; invite: Invite }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.card}>
      <Avatar size={56} name={invite.name} color={colors.notificationIcon} uri={invite.spaceAvatarRef} />
      <Text style={styles.kind}>Приглашение в пространство</Text>
      <Text style={styles.name}>{invite.name}</Text>
      <Ending token={token} alreadyMember={invite.alreadyMember} />
    </View>
  );
}

function Ending({ token, alreadyMember }: { token: string; alreadyMember: boolean }) {
  const styles = useStyles();
  const router = useRouter();
  const [hasJoined, setJoined] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const toSpaces = () => router.replace('/profile/spaces');

  const join = async () => {
    setBusy(true);
    setError(null);
    try {
      await acceptSpaceInviteLink(token);
      setJoined(true);
      showJoinedSpace();
    } catch (reason) {
      setError(isSpaceLimitReachedError(reason) ? SPACE_LIMIT_MESSAGE : 'Не удалось вступить в пространство');
    }
    setBusy(false);
  };

  if (hasJoined || alreadyMember) {
    return (
      <>
        <Text style={styles.text}>
          {hasJoined ? 'Вы вступили в пространство' : 'Вы уже состоите в этом пространстве'}
        </Text>
        <WideButton label="Перейти к пространствам" style={styles.button} onPress={toSpaces} />
      </>
    );
  }
  return (
    <>
      {error ? (
        <Text style={styles.error} accessibilityRole="alert">
          {error}
        </Text>
      ) : null}
      <View style={styles.choice}>
        <WideButton label="Отказаться" quiet disabled={isBusy} style={styles.half} onPress={toSpaces} />
        <WideButton label="Вступить" busy={isBusy} style={styles.half} onPress={() => void join()} />
      </View>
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
  text: { marginTop: 8, color: colors.text, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  error: { color: colors.danger, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { alignSelf: 'center', minWidth: 200, paddingHorizontal: 24, marginTop: 8 },
  choice: { alignSelf: 'stretch', flexDirection: 'row', gap: 10, marginTop: 12 },
  half: { flex: 1 },
}));
