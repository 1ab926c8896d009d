import { useEffect, useRef } from 'react';
import { Animated, Text, View } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { getDisplayedMatchId } from '../search/use-match-jumps';
import { useCoveredTop } from '../thread-navigation/thread-navigation-position';
import { TopicChip, TopicCreatedNotice } from '../thread-navigation/topic-chip';
import { BotIntro } from './bot-intro';
import { CollapsibleRow } from './collapsible-row';
import { ConversationRow } from './conversation-row';
import { DiscussionParentPost } from './discussion-parent-post';
import type { TimelineEntry } from './entries';

const HIGHLIGHT_DELAY_MS = 3000;
const HIGHLIGHT_FADE_MS = 3000;

/** A single function for all chats, so that a row re-renders only when its entry changes. */
export function renderTimelineEntry(entry: TimelineEntry) {
  return (
    <>
      {entry.isFirstInChat ? <ChatIntro /> : null}
      {entry.date ? <DateSeparator label={entry.date} /> : null}
      {entry.isFirstUnread ? <UnreadDivider /> : null}
      {entry.topic.created.map(renderTopicCreated)}
      {entry.topic.startedTopicId === undefined ? null : <TopicChip topicId={entry.topic.startedTopicId} />}
      {entry.motion ? (
        <CollapsibleRow expands={entry.motion === 'expand'}>
          <ConversationRow row={entry.row} />
        </CollapsibleRow>
      ) : (
        <HighlightedRow row={entry.row} />
      )}
      {entry.topic.createdSince.map(renderTopicCreated)}
    </>
  );
}

const renderTopicCreated = (topicId: string) => <TopicCreatedNotice key={topicId} topicId={topicId} />;

/** The post that the messages comment on, or the bot that replies to them. */
function ChatIntro() {
  return (
    <>
      <View style={{ height: useCoveredTop() }} />
      <DiscussionParentPost />
      <BotIntro />
    </>
  );
}

function DateSeparator({ label }: { label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.date}>
      <Text style={styles.dateText}>{label}</Text>
    </View>
  );
}

function UnreadDivider() {
  const styles = useStyles();
  return (
    <View style={styles.unread}>
      <Text style={styles.unreadText}>Непрочитанные сообщения</Text>
    </View>
  );
}

function HighlightedRow({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const tick = useChatState(({ highlight }) =>
    highlight?.messageId === row.messageId ? highlight.tick : null,
  );
  const isMatch = useChatState(
    (state) => row.messageId !== null && getDisplayedMatchId(state) === row.messageId,
  );
  return (
    <View style={isMatch && styles.match}>
      {tick === null || isMatch ? null : <JumpHighlightBand key={tick} />}
      <ConversationRow row={row} />
    </View>
  );
}

function JumpHighlightBand() {
  const styles = useStyles();
  const opacity = useRef(new Animated.Value(1)).current;
  useEffect(() => {
    const fade = Animated.timing(opacity, {
      toValue: 0,
      delay: HIGHLIGHT_DELAY_MS,
      duration: HIGHLIGHT_FADE_MS,
      useNativeDriver: true,
    });
    fade.start();
    return () => fade.stop();
  }, [opacity]);
  return <Animated.View pointerEvents="none" style={[styles.highlight, { opacity }]} />;
}

const useStyles = makeStyles((colors) => ({
  date: {
    alignSelf: 'center',
    marginVertical: 8,
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
  },
  dateText: { color: colors.textSecondary, fontSize: 12, fontWeight: '600' },
  unread: { marginVertical: 4, paddingVertical: 6, backgroundColor: colors.surfaceElevated },
  unreadText: { color: colors.accent, fontSize: 12, fontWeight: '600', textAlign: 'center' },
  match: { borderRadius: 12, backgroundColor: 'rgba(61, 155, 245, 0.16)' },
  highlight: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    borderRadius: 12,
    backgroundColor: 'rgba(61, 155, 245, 0.42)',
  },
}));
