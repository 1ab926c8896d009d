import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { ScrollView, Text, View, type ViewStyle } from 'react-native';
import { canPostInChannel } from '@/features/groups/channel-rights';
import { getAvatarColor } from '@/model/people';
import type { ConversationDetail } from '@/model/types/chats';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { NoticePill } from '../contents/notice-pill';
import { useCoveredBottom } from '../keyboard/use-covered-bottom';
import { botOf } from '../people/use-chat-bots';
import { useCoveredTop } from '../thread-navigation/thread-navigation-position';
import { EmptyBotChat } from './bot-intro';
import { DiscussionParentPost } from './discussion-parent-post';
import { EmptyChatGreeting } from './empty-chat-greeting';

/** Displayed while there are no messages. */
export function EmptyChat({ onShown }: { onShown?(): void }) {
  const detail = useChatState((state) => state.detail);
  const isDiscussion = useChatState((state) => state.discussionParent !== null);
  const notifyShown = useEffectEvent(() => onShown?.());
  useEffect(() => notifyShown(), []);

  if (isDiscussion) return <EmptyDiscussion />;
  if (detail?.isChannel) return <EmptyChannel detail={detail} />;
  if (botOf(detail)) return <EmptyBotChat />;
  if (detail?.type === 'system') {
    return (
      <Centre>
        <NoticePill text="У Вас пока нет уведомлений" />
      </Centre>
    );
  }
  return (
    <Centre>
      <EmptyChatGreeting />
    </Centre>
  );
}

function EmptyChannel({ detail }: { detail: ConversationDetail }) {
  const styles = useStyles();
  const title = useChatState((state) => state.groupTitle) ?? detail.title ?? 'Канал';
  const canPost = canPostInChannel(detail.myRole);
  return (
    <Centre>
      <View style={styles.channel}>
        <Avatar size={72} name={title} color={getAvatarColor(detail.id)} uri={detail.avatarRef ?? null} />
        <Text style={styles.channelTitle}>{canPost ? 'Канал готов' : 'В канале пока нет постов'}</Text>
        {canPost ? <Text style={styles.channelText}>Добавляйте посты и приглашайте подписчиков</Text> : null}
      </View>
    </Centre>
  );
}

function EmptyDiscussion() {
  return (
    <VisibleArea>
      <DiscussionParentPost />
      <NoticePill text={'Комментариев пока нет.\nВы можете быть первым!'} />
    </VisibleArea>
  );
}

function Centre({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return <VisibleArea style={styles.centre}>{children}</VisibleArea>;
}

interface VisibleAreaProps {
  style?: ViewStyle;
  children: ReactNode;
}

/**
 * The area not covered by the player, the composer and its emoji panel. Scrolls if the content does not fit.
 */
function VisibleArea({ style, children }: VisibleAreaProps) {
  const styles = useStyles();
  const padding = { paddingTop: useCoveredTop() + 12, paddingBottom: useCoveredBottom() + 12 };
  return (
    <ScrollView
      style={styles.scroll}
      contentContainerStyle={[padding, style]}
      keyboardShouldPersistTaps="handled"
    >
      {children}
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  centre: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 24 },
  scroll: { flex: 1 },
  channel: {
    maxWidth: 320,
    alignItems: 'center',
    gap: 10,
    padding: 24,
    borderRadius: 20,
    backgroundColor: colors.surface,
  },
  channelTitle: { color: colors.text, fontSize: 17, fontWeight: '600', textAlign: 'center' },
  channelText: { color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
}));
