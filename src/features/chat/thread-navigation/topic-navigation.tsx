import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { GroupTopicBar } from '@/features/groups/topics/group-topic-bar';
import { GroupTopicList } from '@/features/groups/topics/group-topic-list';
import type { GroupTopic } from '@/model/types/groups';
import { canManageTopic } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { ActionMenu } from '@/ui/action-menu';
import { makeStyles } from '@/ui/theme/make-styles';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { chooseTopic } from '../threads/choose-topic';
import { getLastMessages } from '../threads/thread-stats';
import { buildTopicMenuItems, openTopicEditor } from '../threads/topic-actions';
import { mayHaveOlder } from '../threads/topic-view';
import { useThreadStats } from '../threads/use-thread-stats';
import type { Topics } from '../threads/use-topics';

const TOPIC_LABELS = {
  edit: 'Редактировать',
  close: 'Закрыть тему',
  reopen: 'Открыть тему',
  remove: 'Удалить',
};

/** Opens the menu of a topic over the chat, for users who can manage it. */
function openTopicMenu(view: ChatView, topic: GroupTopic) {
  if (!canManageTopic(view.store.getState().detail, topic)) return;
  const close = () => view.store.setState({ sheet: null });
  view.store.setState({
    sheet: (
      <ActionMenu
        title={topic.title}
        items={buildTopicMenuItems(view.chatId, topic, TOPIC_LABELS)}
        onClose={close}
      />
    ),
  });
}

/** Topics as tabs above the messages. */
export function TopicTabs({ topics }: { topics: Topics }) {
  const view = useChatView();
  const { unread, lastActivity } = useThreadStats(topics);
  return (
    <GroupTopicBar
      topics={topics.topics}
      unread={unread}
      lastActivity={lastActivity}
      selected={topics.view}
      onSelect={(chosen) => chooseTopic(view, chosen)}
      onCreate={() => openTopicEditor(view.chatId)}
      onTopicLongPress={(topic) => openTopicMenu(view, topic)}
    />
  );
}

/** Topics as a list: in place of the messages, or beside them. */
export function TopicList({ topics, compact }: { topics: Topics; compact?: boolean }) {
  const styles = useStyles();
  const view = useChatView();
  const { top } = useSafeAreaInsets();
  const names = useChatState(({ people }) => people.names);
  const { rows, unread } = useThreadStats(topics);
  const lastMessages = getLastMessages(rows, topics.topics, (id) => names[id]);
  const timeline = useMessageStore((state) => state.byConversation[view.chatId]);
  const isEmpty = (topicId: string | null) =>
    timeline?.hasMoreNewer === false && !mayHaveOlder(timeline, { ...topics, view: topicId });
  return (
    <View style={compact ? [styles.column, { paddingTop: top }] : styles.list}>
      <GroupTopicList
        topics={topics.topics}
        unread={unread}
        lastMessages={lastMessages}
        isEmpty={isEmpty}
        selected={compact ? topics.view : undefined}
        onSelect={(topicId) => chooseTopic(view, topicId)}
        onLongPress={(topic) => openTopicMenu(view, topic)}
        onCreate={compact ? undefined : () => openTopicEditor(view.chatId)}
        compact={compact}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1 },
  column: { backgroundColor: colors.surface },
}));
