import Feather from '@expo/vector-icons/Feather';
import { FlatList, Pressable, Text, View } from 'react-native';
import { useTimezone } from '@/core/clock';
import { formatClockTime } from '@/model/times';
import type { GroupTopic } from '@/model/types/groups';
import type { TopicSelection } from '@/store/group-topics-store';
import { contextMenuProps } from '@/ui/context-menu-props';
import { CountBadge } from '@/ui/count-badge';
import { IconButton } from '@/ui/icon-button';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { TopicIcon } from './topic-icon';
import {
  type ByThread,
  GENERAL_TOPIC_TITLE,
  listThreadRows,
  type ThreadLastMessage,
  type ThreadRow,
} from './topic-order';

/** Width of the column beside the messages. */
export const TOPIC_COLUMN_WIDTH = 260;

interface GroupTopicListProps {
  topics: readonly GroupTopic[];
  unread: ByThread<number>;
  lastMessages: ByThread<ThreadLastMessage>;
  /** Returns false if there are messages, but the last one is too old to be known. */
  isEmpty?(topicId: string | null): boolean;
  /** The open thread, marked in the list. */
  selected?: TopicSelection;
  onSelect(topicId: string | null): void;
  onLongPress?(topic: GroupTopic): void;
  onCreate?(): void;
  /** Renders a narrow column beside the messages. */
  compact?: boolean;
}

/** The topics of a group with their last messages. */
export function GroupTopicList(props: GroupTopicListProps) {
  const {
    topics,
    unread,
    lastMessages,
    isEmpty = () => true,
    selected,
    onSelect,
    onLongPress,
    onCreate,
    compact = false,
  } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const timezone = useTimezone();
  return (
    <View style={[styles.list, compact && styles.column]}>
      <FlatList
        key={timezone}
        data={listThreadRows(topics, lastMessages)}
        keyExtractor={({ key }) => key}
        renderItem={({ item }) => (
          <TopicRow
            row={item}
            unread={unread[item.key] ?? 0}
            isEmpty={isEmpty(item.topic?.id ?? null)}
            isSelected={selected !== undefined && selected === (item.topic?.id ?? null)}
            compact={compact}
            onSelect={onSelect}
            onLongPress={onLongPress}
          />
        )}
      />
      {onCreate && !compact ? (
        <IconButton
          icon="edit-2"
          size={22}
          color={colors.onAccent}
          style={styles.create}
          label="Создать тему"
          onPress={onCreate}
        />
      ) : null}
    </View>
  );
}

interface TopicRowProps extends Pick<GroupTopicListProps, 'onSelect' | 'onLongPress'> {
  row: ThreadRow;
  unread: number;
  isEmpty: boolean;
  isSelected: boolean;
  compact: boolean;
}

function TopicRow({ row, unread, isEmpty, isSelected, compact, onSelect, onLongPress }: TopicRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { topic, lastMessage } = row;
  const openMenu = topic && onLongPress ? () => onLongPress(topic) : undefined;
  return (
    <Pressable
      style={pressFill([styles.row, isSelected && styles.selectedRow], colors.fillSubtle)}
      accessibilityRole="button"
      onPress={() => onSelect(topic?.id ?? null)}
      {...contextMenuProps(openMenu)}
    >
      <TopicIcon topic={topic} size={compact ? 22 : 26} />
      <View style={styles.texts}>
        <View style={styles.line}>
          <Text style={styles.title} numberOfLines={1}>
            {topic?.title ?? GENERAL_TOPIC_TITLE}
          </Text>
          {topic?.closed ? <Feather name="lock" size={12} color={colors.textSecondary} /> : null}
          <View style={styles.gap} />
          {lastMessage ? (
            <Text style={styles.time}>{formatClockTime(new Date(lastMessage.at).toISOString())}</Text>
          ) : null}
        </View>
        {lastMessage ? (
          <>
            <Text style={styles.author} numberOfLines={1}>
              {lastMessage.author}
            </Text>
            <View style={styles.line}>
              <Text style={styles.preview} numberOfLines={1}>
                {lastMessage.text}
              </Text>
              {unread > 0 ? <CountBadge count={unread} /> : null}
            </View>
          </>
        ) : isEmpty ? (
          <Text style={styles.preview}>Нет сообщений</Text>
        ) : null}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1, backgroundColor: colors.surface },
  column: { width: TOPIC_COLUMN_WIDTH, borderRightWidth: 1, borderRightColor: colors.divider },
  row: { flexDirection: 'row', gap: 12, paddingHorizontal: 14, paddingVertical: 10 },
  selectedRow: { backgroundColor: colors.fillSubtle },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flexShrink: 1, color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  gap: { flex: 1 },
  time: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  author: { color: colors.text, fontSize: 13, lineHeight: 18 },
  preview: { flex: 1, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  create: {
    position: 'absolute',
    right: 18,
    bottom: 24,
    width: 54,
    height: 54,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 27,
    backgroundColor: colors.accent,
    boxShadow: '0 4px 14px rgba(0,0,0,0.3)',
  },
}));
