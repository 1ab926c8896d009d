import { ScrollView, Text, View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import type { BotInfo } from '@/model/types/bots';
import type { UserSummary } from '@/model/types/people';
import { openInAppBrowser } from '@/platform/links';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { formatBotUsers } from '../header/header-texts';
import { useCoveredBottom } from '../keyboard/use-covered-bottom';
import { botOf, useBotOfChat } from '../people/use-chat-bots';
import { toWebUrl } from '../text/to-web-url';
import { useCoveredTop } from '../thread-navigation/thread-navigation-position';

const CARD_GAP = 14;

/** An empty description is intentional, and does not fall back to the bio. */
const getDescription = (bot: BotInfo | null, user: UserSummary) => bot?.description ?? user.bio ?? '';

/** Displayed while a chat with a bot has no messages. */
export function EmptyBotChat() {
  const styles = useStyles();
  const user = useChatState(({ detail }) => botOf(detail));
  const bot = useBotOfChat();
  const paddingBottom = useCoveredBottom();
  const paddingTop = CARD_GAP + useCoveredTop();
  if (!user) return null;
  const username = bot?.username ?? user.username;
  const about = getDescription(bot, user);
  const policy = bot?.privacyPolicyUrl && toWebUrl(bot.privacyPolicyUrl);
  return (
    <ScrollView style={styles.scroll} contentContainerStyle={[styles.content, { paddingTop, paddingBottom }]}>
      <View style={[styles.card, styles.largeCard]}>
        <BotAvatar user={user} size={216} />
        <Text style={styles.name}>{bot?.name ?? user.displayName}</Text>
        {username ? <Text style={styles.meta}>@{username}</Text> : null}
        {bot?.userCount === undefined ? null : (
          <Text style={styles.meta}>{formatBotUsers(bot.userCount)}</Text>
        )}
        {about ? <Text style={styles.about}>{about}</Text> : null}
        {policy ? (
          <Text
            accessibilityRole="link"
            style={styles.policy}
            onPress={() => void openInAppBrowser(policy).catch(() => {})}
          >
            Политика конфиденциальности
          </Text>
        ) : null}
      </View>
    </ScrollView>
  );
}

/** Displayed above the first message of a chat with a bot. */
export function BotIntro() {
  const styles = useStyles();
  const user = useChatState(({ detail }) => botOf(detail));
  const bot = useBotOfChat();
  const about = user && getDescription(bot, user);
  if (!about) return null;
  return (
    <View style={styles.intro}>
      <View style={[styles.card, styles.smallCard]}>
        <BotAvatar user={user} size={96} />
        <Text style={styles.title}>Что умеет этот бот?</Text>
        <Text style={styles.about}>{about}</Text>
      </View>
    </View>
  );
}

function BotAvatar({ user, size }: { user: UserSummary; size: number }) {
  const name = useChatState(({ people }) => people.names[user.id]) ?? '';
  const uri = useChatState(({ people }) => people.avatars[user.id]) ?? null;
  return <Avatar size={size} name={name} color={getAvatarColor(user.id)} uri={uri} />;
}

const useStyles = makeStyles((colors) => ({
  scroll: { flex: 1 },
  content: { alignItems: 'center', paddingHorizontal: 16 },
  card: {
    width: '100%',
    maxWidth: 420,
    alignItems: 'center',
    alignSelf: 'center',
    borderRadius: 20,
    backgroundColor: colors.surface,
  },
  largeCard: { gap: 6, padding: 24 },
  intro: { paddingHorizontal: 12, paddingVertical: 8 },
  smallCard: { gap: 8, padding: 16 },
  name: { marginTop: 8, color: colors.text, fontSize: 22, fontWeight: '700', textAlign: 'center' },
  meta: { color: colors.textSecondary, fontSize: 14 },
  title: { color: colors.text, fontSize: 16, fontWeight: '600', textAlign: 'center' },
  about: { color: colors.text, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  policy: { marginTop: 6, color: colors.accent, fontSize: 14 },
}));
