import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import type { ConversationTimeline, MessageRow } from '@/messaging/types';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../contract';
import { DatePill, useDatePill } from './date-pill';
import { EmptyChat } from './empty-chat';
import { buildTimelineEntries, stableKey } from './entries';
import { JumpDownButton } from './jump-down-button';
import { savedPosition, savePosition } from './positions';
import { renderTimelineEntry } from './timeline-entry';
import { TimelineList } from './timeline-list';
import type { EntryPlace, TimelineListHandle, ViewReport } from './timeline-list-types';
import { useJumps } from './use-jumps';
import { AT_END_PX, useReading } from './use-reading';
import { shownRows } from './visible-rows';

/** The last read message stays partly in view above the rule. */
const UNREAD_GAP = 44;
/** More history is asked for when the reader is this many views from its edge. */
const PAGE_AHEAD_VIEWS = 2.5;
const PAGE_ROWS = 50;

interface TimelineProps {
  /** A message to go to once the chat is there; again whenever `jumpAt` changes. */
  target?: string;
  jumpAt?: string;
  unreadCount: number;
  onPositioned?(): void;
}

export function Timeline(props: TimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  const detail = useChatState((state) => state.detail);
  const rows = shownRows(timeline?.rows ?? [], detail);

  if (timeline && rows.length > 0 && !isWaitingForAnchor(timeline)) {
    return <MessageTimeline {...props} timeline={timeline} rows={rows} />;
  }
  if (!timeline || timeline.isLoadingInitial || rows.length > 0) {
    return (
      <View style={styles.centre}>
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  return <EmptyChat onShown={props.onPositioned} />;
}

/** The first unread message is on its way: a chat that shows its end first would jump. */
function isWaitingForAnchor({ unreadAnchorPending, unreadAnchorSequence, rows }: ConversationTimeline) {
  return unreadAnchorPending && !rows.some((row) => row.sequence === unreadAnchorSequence);
}

type MessageTimelineProps = TimelineProps & { timeline: ConversationTimeline; rows: MessageRow[] };

function MessageTimeline({
  timeline,
  rows,
  target,
  jumpAt,
  unreadCount,
  onPositioned,
}: MessageTimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { chatId } = view;
  const unreadAnchorKey = useChatState((state) => state.unreadAnchorKey);
  const list = useRef<TimelineListHandle>(null);
  const reading = useReading(rows, timeline.hasMoreNewer);
  const jump = useJumps(list, reading.hold);
  const datePill = useDatePill();

  const [start] = useState(() => startingPlace(chatId, timeline, rows, target !== undefined));
  const entries = buildTimelineEntries(rows, unreadAnchorKey ?? start.anchor?.key ?? null);

  const settle = useEffectEvent(() => {
    if (start.anchor) reading.startAt(start.anchor, unreadCount);
    else reading.hold();
    onPositioned?.();
  });
  useEffect(() => settle(), []);

  const goToTarget = useEffectEvent(() => target && void jump(target));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time means the same place again
  useEffect(() => {
    goToTarget();
  }, [target, jumpAt]);

  const goToEnd = async (animated: boolean) => {
    const store = useMessageStore.getState();
    if (store.byConversation[chatId]?.hasMoreNewer) await store.returnToLiveTail(view.context());
    list.current?.scrollToEnd({ animated });
  };
  useEffect(() => {
    view.timeline = {
      scrollToMessage: jump,
      scrollToNewest: ({ animated = true } = {}) => void goToEnd(animated),
      countBelowAsSeen: () => {
        if (view.store.getState().atLiveEnd) reading.clear();
      },
    };
    return () => {
      view.timeline = null;
    };
  });

  const report = (seen: ViewReport) => {
    const atLiveEnd = seen.toEnd <= AT_END_PX && !timeline.hasMoreNewer;
    if (atLiveEnd !== view.store.getState().atLiveEnd) {
      view.store.setState({ atLiveEnd });
      useMessageStore.getState().setActiveConversationAtBottom(atLiveEnd);
    }
    rememberPosition(chatId, seen, atLiveEnd);
    reading.noticeView(seen);
    datePill.notice(seen);
    loadMore(view.context(), timeline, seen);
  };

  return (
    <View style={styles.timeline}>
      <TimelineList
        ref={list}
        entries={entries}
        renderEntry={renderTimelineEntry}
        start={start.place}
        followsEnd={!timeline.hasMoreNewer}
        onReport={report}
      />
      {timeline.isLoadingOlder ? (
        <ActivityIndicator style={styles.loadingOlder} color={colors.accent} />
      ) : null}
      <DatePill pill={datePill} />
      <JumpDownButton
        isDetached={timeline.hasMoreNewer}
        onPress={() => {
          void goToEnd(false).then(reading.readToEnd);
        }}
      />
    </View>
  );
}

/** The first unread message, where the reader left the chat, or its end. */
function startingPlace(
  chatId: string,
  { unreadAnchorSequence }: ConversationTimeline,
  rows: MessageRow[],
  hasTarget: boolean,
): { place: EntryPlace | null; anchor: MessageRow | null } {
  const anchor = unreadAnchorSequence ? rows.find((row) => row.sequence === unreadAnchorSequence) : undefined;
  if (anchor) return { place: { key: stableKey(anchor), top: UNREAD_GAP }, anchor };
  const saved = hasTarget ? null : savedPosition(chatId);
  if (!saved) return { place: null, anchor: null };
  const isThere = buildTimelineEntries(rows, null).some((entry) => entry.key === saved.key);
  return { place: isThere ? { key: saved.key, top: saved.top } : null, anchor: null };
}

function rememberPosition(chatId: string, { visible }: ViewReport, atLiveEnd: boolean) {
  const [first] = visible;
  if (atLiveEnd || !first) return savePosition(chatId, null);
  savePosition(chatId, { key: first.entry.key, top: first.top, messageId: first.entry.row.messageId });
}

function loadMore(
  context: Parameters<ReturnType<typeof useMessageStore.getState>['loadOlderHistory']>[0],
  timeline: ConversationTimeline,
  { height, toStart, toEnd }: ViewReport,
) {
  const ahead = height * PAGE_AHEAD_VIEWS;
  const store = useMessageStore.getState();
  if (toStart < ahead && timeline.hasMoreOlder && !timeline.isLoadingOlder) {
    void store.loadOlderHistory(context, { limit: PAGE_ROWS });
  }
  if (toEnd < ahead && timeline.hasMoreNewer && !timeline.isLoadingNewer)
    void store.loadNewerHistory(context);
}

const useStyles = makeStyles(() => ({
  timeline: { flex: 1, overflow: 'hidden' },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  loadingOlder: { position: 'absolute', top: 8, alignSelf: 'center' },
}));
