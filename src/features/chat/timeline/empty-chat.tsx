import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { canPostInChannel } from '@/features/groups/channel-rights';
import { getAvatarColor } from '@/model/people';
import type { ConversationDetail } from '@/model/types/chats';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { EmptyBotChat } from '../bots/bot-intro';
import { botOf } from '../bots/use-chat-bots';
import { useChatState } from '../contract';
import { useCoveredTop } from '../threads/thread-place';
import { DiscussionParentPost } from './discussion-parent-post';
import { EmptyChatGreeting } from './empty-chat-greeting';
import { useEndRoom } from './use-end-room';

/** What stands where no message is yet. */
export function EmptyChat({ onShown }: { onShown?(): void }) {
  const styles = useStyles();
  const detail = useChatState((state) => state.detail);
  const isDiscussion = useChatState((state) => state.discussionParent !== null);
  const shown = useEffectEvent(() => onShown?.());
  useEffect(() => shown(), []);

  if (isDiscussion) return <EmptyDiscussion />;
  if (detail?.isChannel) return <EmptyChannel detail={detail} />;
  if (botOf(detail)) return <EmptyBotChat />;
  if (detail?.type === 'system') {
    return (
      <Centre>
        <Text style={styles.plain}>У Вас пока нет уведомлений</Text>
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
  const mayPost = canPostInChannel(detail.myRole);
  return (
    <Centre>
      <View style={styles.channel}>
        <Avatar size={72} name={title} color={getAvatarColor(detail.id)} uri={detail.avatarRef ?? null} />
        <Text style={styles.channelTitle}>{mayPost ? 'Канал готов' : 'В канале пока нет постов'}</Text>
        {mayPost ? <Text style={styles.channelText}>Добавляйте посты и приглашайте подписчиков</Text> : null}
      </View>
    </Centre>
  );
}

function EmptyDiscussion() {
  const styles = useStyles();
  const room = { paddingTop: useCoveredTop(), paddingBottom: useEndRoom() + 12 };
  return (
    <ScrollView style={styles.scroll} contentContainerStyle={room}>
      <DiscussionParentPost />
      <Text style={styles.plain}>{'Комментариев пока нет.\nВы можете быть первым!'}</Text>
    </ScrollView>
  );
}

function Centre({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return <View style={styles.centre}>{children}</View>;
}

const useStyles = makeStyles((colors) => ({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  scroll: { flex: 1 },
  plain: { color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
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
