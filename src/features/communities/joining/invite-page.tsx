import { useLocalSearchParams, useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { stashPendingInvite } from '@/features/navigation/pending-invite';
import { fallbackIfRefused } from '@/session/api-client';
import { NO_CONNECTION } from '@/session/request-errors';
import { useAuthStore } from '@/store/auth-store';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';

interface InvitePageProps<Invite> {
  kind: 'group' | 'space';
  load(token: string): Promise<Invite>;
  children(token: string, invite: Invite): ReactNode;
}

/** Target page of an invite link, also for signed-out users. */
export function InvitePage<Invite extends { revokedAt?: string | null }>(props: InvitePageProps<Invite>) {
  const styles = useStyles();
  const { token } = useLocalSearchParams<{ token?: string }>();
  const authStatus = useAuthStore((state) => state.status);
  return (
    <View style={styles.screen}>
      {!token ? (
        <ErrorLine text="Ссылка повреждена" style={styles.error} />
      ) : authStatus === 'bootstrapping' ? (
        <LoadingPlaceholder />
      ) : authStatus === 'unauthenticated' ? (
        <SignInPrompt kind={props.kind} token={token} />
      ) : (
        <Invitation key={token} token={token} {...props} />
      )}
    </View>
  );
}

function SignInPrompt(invite: { kind: 'group' | 'space'; token: string }) {
  const router = useRouter();
  const signIn = () => {
    stashPendingInvite(invite);
    router.push('/login');
  };
  return <InviteResult text="Войдите в аккаунт, чтобы принять приглашение" label="Войти" onPress={signIn} />;
}

function Invitation<Invite extends { revokedAt?: string | null }>({
  token,
  load,
  children,
}: InvitePageProps<Invite> & { token: string }) {
  const styles = useStyles();
  const { value, loadError } = usePageQuery<Invite | 'invalid'>(
    token,
    () => fallbackIfRefused(load(token), 'invalid'),
    NO_CONNECTION,
  );

  if (value === 'invalid')
    return <ErrorLine text="Ссылка недействительна или отозвана" style={styles.error} />;
  if (!value) return <LoadingPlaceholder {...loadError} />;
  if (value.revokedAt) return <ErrorLine text="Эта ссылка была отозвана" style={styles.error} />;
  return children(token, value);
}

interface InviteCardProps {
  name: string;
  avatarUri?: string | null;
  /** Says what the invitation is for. */
  heading: string;
  countLabel?: string;
  children: ReactNode;
}

export function InviteCard({ name, avatarUri, heading, countLabel, children }: InviteCardProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.card}>
      <Avatar size={56} name={name} color={colors.notificationIcon} uri={avatarUri} />
      <Text style={styles.heading}>{heading}</Text>
      <Text style={styles.name}>{name}</Text>
      {countLabel ? <Text style={styles.count}>{countLabel}</Text> : null}
      {children}
    </View>
  );
}

interface InviteResultProps {
  text: string;
  label: string;
  onPress(): void;
}

/** Shown when there is nothing left to decide. */
export function InviteResult({ text, label, onPress }: InviteResultProps) {
  const styles = useStyles();
  return (
    <>
      <Text style={styles.text}>{text}</Text>
      <Button label={label} style={styles.button} onPress={onPress} />
    </>
  );
}

interface InviteChoiceProps {
  error: string | null;
  acceptLabel: string;
  isBusy: boolean;
  onAccept(): Promise<unknown>;
  onDecline(): void;
}

export function InviteChoice({ error, acceptLabel, isBusy, onAccept, onDecline }: InviteChoiceProps) {
  const styles = useStyles();
  return (
    <>
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.choice}>
        <Button
          label="Отказаться"
          variant="quiet"
          disabled={isBusy}
          style={styles.half}
          onPress={onDecline}
        />
        <Button label={acceptLabel} busy={isBusy} style={styles.half} onPress={() => void onAccept()} />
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
  heading: {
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
  error: { fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { alignSelf: 'center', minWidth: 200, paddingHorizontal: 24, marginTop: 8 },
  choice: { alignSelf: 'stretch', flexDirection: 'row', gap: 10, marginTop: 12 },
  half: { flex: 1 },
}));
