import { View } from 'react-native';
import type { GroupTopic } from '@/model/types/groups';
import { ALL_TOPICS, type TopicSelection } from '@/store/group-topics-store';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';
import { IconButton } from '@/ui/icon-button';
import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { TopicIcon } from './topic-icon';
import { type ByThread, GENERAL_TOPIC_TITLE, sortByActivity } from './topic-order';

interface GroupTopicBarProps {
  topics: readonly GroupTopic[];
  unread: ByThread<number>;
  lastActivity: ByThread<number>;
  selected: TopicSelection;
  onSelect(selection: TopicSelection): void;
  onCreate?(): void;
  onTopicLongPress?(topic: GroupTopic): void;
}

/** The topics of a group as tabs above its messages. */
export function GroupTopicBar(props: GroupTopicBarProps) {
  const { topics, unread, lastActivity, selected, onSelect, onCreate, onTopicLongPress } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const totalUnread = Object.values(unread).reduce((sum, count) => sum + count, 0);
  return (
    <View style={styles.bar}>
      <PillStrip style={styles.strip} centred>
        <PillTab
          index={0}
          animatesLayout
          label="Все"
          active={selected === ALL_TOPICS}
          badge={totalUnread}
          onPress={() => onSelect(ALL_TOPICS)}
        />
        <PillTab
          index={1}
          animatesLayout
          label={GENERAL_TOPIC_TITLE}
          icon={<TopicIcon size={15} color={selected === null ? colors.accent : undefined} />}
          active={selected === null}
          badge={unread[MAIN_THREAD_KEY]}
          onPress={() => onSelect(null)}
        />
        {sortByActivity(topics, lastActivity).map((topic, position) => (
          <PillTab
            key={topic.id}
            index={2 + position}
            animatesLayout
            label={topic.title}
            icon={<TopicIcon topic={topic} size={16} />}
            active={selected === topic.id}
            badge={unread[topic.id]}
            onPress={() => onSelect(topic.id)}
            onLongPress={onTopicLongPress && (() => onTopicLongPress(topic))}
          />
        ))}
      </PillStrip>
      {onCreate ? (
        <IconButton
          icon="edit-2"
          size={17}
          color={colors.accent}
          hitSlop={8}
          style={styles.create}
          label="Создать тему"
          onPress={onCreate}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: { flexDirection: 'row', alignItems: 'center', paddingBottom: 8, backgroundColor: colors.surface },
  strip: { flexGrow: 1, flexShrink: 1, flexBasis: 0 },
  create: { marginTop: 8, marginRight: 14 },
}));
