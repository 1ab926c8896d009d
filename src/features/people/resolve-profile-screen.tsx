import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { Text, View } from 'react-native';
import { resolveChannelByUsername } from '@/api/conversations-api';
import { getPublicProfileByUsername } from '@/api/users-api';
import { decryptGroupDescription, decryptGroupTitle } from '@/crypto/metadata';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { createNavigationCheck, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { ConversationCard } from '@/model/types/chats';
import type { PublicProfile } from '@/model/types/people';
import { ApiError } from '@/session/api-client';
import { NO_CONNECTION } from '@/session/request-errors';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { goToTab } from '@/ui/go-to-tab';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';

/** Target of a public name. 'closed': a channel that admits no one; null: the name does not exist. */
type Destination = { person: PublicProfile } | { channel: ConversationCard } | 'closed' | null;

const getErrorStatus = (error: unknown) => (error instanceof ApiError ? error.status : 0);

async function findDestination(username: string): Promise<Destination> {
  let failure: unknown;
  const person = await getPublicProfileByUsername(username).catch((error) => {
    if (getErrorStatus(error) !== 404) failure = error;
    return null; // it may still be the name of a channel
  });
  if (person) return { person };
  const channel = await resolveChannelByUsername(username).catch((error) => {
    if (getErrorStatus(error) === 403) return 'closed' as const;
    if (getErrorStatus(error) === 404) return null;
    throw error;
  });
  if (channel === 'closed') return channel;
  if (channel) return { channel };
  if (failure) throw failure;
  return null;
}

/** Resolves a public name and opens the person's profile, the chat with the bot, or the channel. */
export function ResolveProfileByUsernameScreen() {
  const styles = useStyles();
  const { username, startapp } = useLocalSearchParams<{ username: string; startapp?: string }>();
  const router = useRouter();
  const { value: destination, loadError } = usePageQuery(
    username,
    () => findDestination(username),
    NO_CONNECTION,
  );
  useOpenDestination(typeof destination === 'object' ? destination : null, startapp);
  return (
    <View style={styles.screen}>
      {destination === 'closed' ? (
        <NoAccess username={username} />
      ) : destination === null ? (
        <ErrorLine text="Пользователь или канал не найден" style={styles.error} />
      ) : (
        <LoadingPlaceholder {...loadError} />
      )}
      {/* A user who followed a link into the app has no previous page. */}
      {destination === 'closed' || destination === null ? (
        <Button label="К чатам" style={styles.button} onPress={() => router.dismissTo('/chats')} />
      ) : null}
    </View>
  );
}

/** With a start parameter, even an empty one, also opens the bot's mini app. */
function useOpenDestination(destination: Exclude<Destination, 'closed'>, startParam: string | undefined) {
  const router = useRouter();
  useEffect(() => {
    if (!destination) return;
    let isCurrent = true;
    const openBot = async ({ id: userId, avatarUrl, avatar }: PublicProfile) => {
      goToTab('chats');
      if (startParam !== undefined) {
        const botAvatarUri = avatarUrl ?? avatar;
        // The chat opens anyway.
        openMiniApp({ botUserId: userId, source: 'link', startParam, botAvatarUri }).catch(() => {});
      }
      const opening = openOrDraftDirectChat(userId);
      const hasStayed = createNavigationCheck(); // after the call above, which counts as navigation
      await opening.catch(() => {
        if (hasStayed()) router.replace({ pathname: '/profile/[userId]', params: { userId } });
      });
    };
    const openChannel = async (channel: ConversationCard) => {
      if (channel.isMember) {
        return router.replace({ pathname: '/chats/[chatId]', params: { chatId: channel.id } });
      }
      const params = await loadJoinParams(channel);
      if (isCurrent) router.replace({ pathname: '/group/join', params });
    };
    if ('channel' in destination) void openChannel(destination.channel);
    else if (destination.person.isBot) void openBot(destination.person);
    else router.replace({ pathname: '/profile/[userId]', params: { userId: destination.person.id } });
    return () => {
      isCurrent = false;
    };
  }, [destination, startParam, router]);
}

async function loadJoinParams(channel: ConversationCard) {
  const { id, titleCiphertext, descriptionCiphertext, channelUsername, avatarRef } = channel;
  const [title, description] = await Promise.all([
    titleCiphertext ? decryptGroupTitle(id, titleCiphertext).catch(() => null) : null,
    descriptionCiphertext ? decryptGroupDescription(id, descriptionCiphertext).catch(() => null) : null,
  ]);
  return {
    chatId: id,
    title: title || channelUsername || '',
    description: description ?? '',
    avatarRef: avatarRef ?? '',
    isChannel: '1',
  };
}

function NoAccess({ username }: { username: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <>
      <Feather name="slash" size={48} color={colors.danger} />
      <Text style={styles.name}>{`@${username}`}</Text>
      <Text style={styles.text}>У Вас нет доступа к данному каналу</Text>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 24,
    backgroundColor: colors.background,
  },
  error: { fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { alignSelf: 'center', paddingHorizontal: 32 },
  name: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  text: { color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
}));
