import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import { TopicIcon } from '@/features/groups/topics/topic-icon';
import { GENERAL_TOPIC_TITLE } from '@/features/groups/topics/topic-order';
import type { ChatThread } from '@/model/types/groups';
import { useBotThreadsStore } from '@/store/bot-threads-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import { botOf } from '../people/use-chat-bots';
import { chooseBotThread, chooseTopic } from '../threads/choose-topic';
import { DashedRule } from './dashed-rule';

const useIsBotChat = () => useChatState(({ detail }) => botOf(detail) !== null);

function useTopic(topicId: string | null): ChatThread | null {
  const { chatId } = useChatView();
  const topic = useGroupTopicsStore(({ byChat }) => byChat[chatId]?.find(({ id }) => id === topicId));
  const thread = useBotThreadsStore(({ byChat }) => byChat[chatId]?.find(({ id }) => id === topicId));
  return topic ?? thread ?? null;
}

/** Marks where the messages of another topic start, and opens that topic. */
export function TopicChip({ topicId }: { topicId: string | null }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const topic = useTopic(topicId);
  const isBotChat = useIsBotChat();
  const openTopic = () => {
    if (isBotChat) chooseBotThread(view, topicId);
    else chooseTopic(view, topicId);
  };
  const chip = (
    <Pressable style={pressFade(styles.chip)} accessibilityRole="link" onPress={openTopic}>
      <TopicIcon topic={topic} size={14} />
      <Text style={styles.text} numberOfLines={1}>
        {topic?.title ?? GENERAL_TOPIC_TITLE}
      </Text>
      <Feather name="chevron-right" size={13} color={colors.textSecondary} />
    </Pressable>
  );
  if (!isBotChat) return chip;
  return (
    <>
      <DashedRule />
      {topic ? chip : null /* a bot's main stream has no name */}
    </>
  );
}

export function TopicCreatedNotice({ topicId }: { topicId: string }) {
  const styles = useStyles();
  const topic = useTopic(topicId);
  if (!topic) return null;
  return (
    <View style={[styles.chip, styles.created]}>
      <Text style={styles.text}>Тема</Text>
      <TopicIcon topic={topic} size={14} />
      <Text style={styles.text} numberOfLines={1}>
        {`${topic.title} создана`}
      </Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  chip: {
    alignSelf: 'flex-start',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    maxWidth: '80%',
    marginTop: 6,
    marginBottom: 2,
    marginLeft: 10,
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
  },
  created: { alignSelf: 'center', marginLeft: 0, marginVertical: 6 },
  text: { flexShrink: 1, color: colors.textSecondary, fontSize: 12, lineHeight: 16, fontWeight: '600' },
}));
