import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, View, type ViewStyle } from 'react-native';
import { setVisibleAnimatedEmojiMessages } from '@/features/emoji/emoji-playback';
import { noteReactionScrollActivity } from '@/features/emoji/reactions/effects';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import { ALL_TOPICS } from '@/store/group-topics-store';
import {
  awayArrivalKeys,
  justSentClientIds,
  preserveScrollPosition,
  useMessageStore,
} from '@/store/message-store';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';
import { hapticTap } from '@/ui/haptics';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { hasSenderLines } from '../bubble/sender-line';
import { useChatState, useChatView } from '../chat-view';
import { useBotDraftRows } from '../contents/bot-draft';
import { NoticePill } from '../contents/notice-pill';
import { useCoveredBottom } from '../keyboard/use-covered-bottom';
import { stableKey } from '../rows/stable-key';
import { filterVisibleRows } from '../rows/visible-rows';
import { useMatchJumps } from '../search/use-match-jumps';
import { NewThreadCard } from '../thread-navigation/new-thread-card';
import { useCoveredTop } from '../thread-navigation/thread-navigation-position';
import { topicDividers } from '../threads/topic-dividers';
import { filterRowsByThread, mayHaveOlder, type ShownThreads } from '../threads/topic-view';
import { DatePill, useDatePill } from './date-pill';
import { EmptyChat } from './empty-chat';
import { EmptyTopicJumps } from './empty-topic-jumps';
import { buildTimelineEntries } from './entries';
import { JumpButtons, JumpButtonsSpacer } from './jump-buttons';
import { loadMoreHistory } from './load-more-history';
import { NewMessageAnnouncer, useRecentMessageKeys } from './new-message-announcer';
import { type ScrollPhase, useScrollActivity } from './scroll-activity';
import { type ChatScrollPosition, saveScrollPosition } from './scroll-positions';
import { renderTimelineEntry } from './timeline-entry';
import { TimelineList } from './timeline-list';
import { AT_END_PX, type TimelineListHandle, type ViewportReport } from './timeline-list-types';
import { getTimelineStart, hasUnreadInTopic, type TimelineStart, UNREAD_GAP } from './timeline-start';
import { useArrivals } from './use-arrivals';
import { useAttention } from './use-attention';
import { useClosePanelOnTouch } from './use-close-panel-on-touch';
import { useFollowsEnd } from './use-follows-end';
import { getJumpKey, type JumpRequest, useJumps, useJumpToTarget, usePendingJump } from './use-jumps';
import { useLoadFirstRows } from './use-load-first-rows';
import { useLoadPageByPage } from './use-load-page-by-page';
import { useReadTracking } from './use-read-tracking';
import { useRowAnimations } from './use-row-animations';
import { useHasStaleRows, useSavedScrollPosition } from './use-saved-scroll-position';

/** Within this distance, the user can see the edge of the loaded history. */
const EDGE_PX = 60;

interface TimelineProps extends JumpRequest {
  topics: ShownThreads;
  onPositioned?(): void;
}

export function Timeline(props: TimelineProps) {
  const { chatId } = useChatView();
  const loaded = useUntilLeft(useMessageStore((state) => state.byConversation[chatId]));
  // A chat below another one may be opened again without ever having been seen to close.
  return <OpenedTimeline key={loaded?.opening} {...props} loaded={loaded} />;
}

type OpenedTimelineProps = TimelineProps & { loaded: ConversationTimeline | undefined };

function OpenedTimeline({ loaded, ...wishes }: OpenedTimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { chatId, store } = view;
  const [before] = useState(() => {
    const { atLiveEnd, lastShown, unreadInChat } = store.getState();
    return atLiveEnd === null ? null : { ...lastShown, unreadCount: unreadInChat };
  });
  const wish = getJumpKey(wishes);
  const props = wish === before?.wish ? { ...wishes, target: undefined } : wishes;
  // After search results or another topic, return to the user's position, not to where the chat opens.
  const isBack = before && loaded?.opening === before.opening;
  const timeline =
    isBack && loaded ? { ...loaded, unreadAnchorSequence: null, unreadCount: before.unreadCount } : loaded;
  const detail = useChatState((state) => state.detail);
  const { topics } = props;
  const rows = filterRowsByThread(filterVisibleRows(timeline?.rows ?? [], detail), topics);
  const isLedOn = useChatState(({ pendingJumpTarget }) => pendingJumpTarget !== null);
  const hasTarget = props.target !== undefined;
  const left = useSavedScrollPosition(timeline, rows, placeOf(chatId, topics), hasTarget || isLedOn, () =>
    hasUnreadInTopic(view, topics),
  );
  const isOutdated = useHasStaleRows(hasTarget);

  const isOnline = useConnectionStore((state) => state.isOnline);
  const isLocatingMessage = useChatState((state) => state.isLocatingMessage);
  const isSearching = useLoadFirstRows(timeline, rows.length === 0, topics, isLocatingMessage);

  const hasJumps = topics.isByTopic && rows.length === 0 && timeline?.isLoadingInitial === false;
  const jumps = hasJumps ? (
    <EmptyTopicJumps topic={topics.view} target={props.target} jumpAt={props.jumpAt} />
  ) : null;

  const isEmptyYet = !timeline || ((timeline.isLoadingInitial || isSearching) && rows.length === 0);
  if (isEmptyYet || isOutdated || left.isLoading || timeline.unreadAnchorPending) {
    return (
      <View style={styles.centre}>
        {jumps}
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  if (rows.length === 0) {
    const isUnknown = !isOnline && mayHaveOlder(timeline, topics);
    return (
      <>
        {jumps}
        {isUnknown ? <UnknownChat /> : <EmptyChat onShown={props.onPositioned} />}
      </>
    );
  }
  // The first unread message may be an estimate. Once it is known, the list restarts at the right place.
  const start = timeline.isPlaceGuessed ? 'guessed' : 'known';
  return (
    <MessageTimeline key={start} {...props} wish={wish} timeline={timeline} rows={rows} left={left.place} />
  );
}

/** Returns the value, or the last one before the chat started to slide away. */
function useUntilLeft<T>(value: T): T {
  const isLeaving = useChatState((state) => state.isLeaving);
  const [last, setLast] = useState<{ value: T } | null>(null);
  if (isLeaving && !last) setLast({ value });
  return last ? last.value : value;
}

/** Each topic has its own saved position. */
const placeOf = (chatId: string, { isByTopic, view }: ShownThreads) =>
  isByTopic ? `${chatId}/${view ?? MAIN_THREAD_KEY}` : chatId;

/** For chats whose messages were never on this device. */
function UnknownChat() {
  const styles = useStyles();
  return (
    <View style={styles.centre}>
      <NoticePill text="Сообщения появятся, когда будет связь" />
    </View>
  );
}

type MessageTimelineProps = TimelineProps & {
  wish: string;
  timeline: ConversationTimeline;
  rows: MessageRow[];
  left: ChatScrollPosition | null;
};

function MessageTimeline(props: MessageTimelineProps) {
  const { timeline, rows, left, topics, target, jumpAt, wish, onPositioned } = props;
  const styles = useStyles();
  const view = useChatView();
  const { chatId } = view;
  const isDetached = timeline.hasMoreNewer;
  const followsEnd = useFollowsEnd(isDetached);
  const list = useRef<TimelineListHandle>(null);
  const coveredTop = useCoveredTop();
  const coveredBottom = useCoveredBottom();
  const [start] = useState(() => getTimelineStart(chatId, timeline, topics, rows, left, coveredTop));
  const hasSenders = useChatState(({ detail }) => hasSenderLines(detail));
  const knownAnchorKey = useChatState((state) => state.unreadAnchorKey) ?? start.unreadAnchorKey;
  // Users who have scrolled on from an estimated position are not taken back: only the unread divider moves.
  const guessed = timeline.isPlaceGuessed ? timeline.unreadAnchorSequence : null;
  const unreadAnchorKey = guessed
    ? (rows.find(({ sequence }) => sequence === guessed)?.key ?? null)
    : knownAnchorKey;
  const [drawnRows, motions] = useRowAnimations(rows, timeline.rows);
  const shown = [...filterRowsByThread(useBotDraftRows(rows, isDetached), topics), ...drawnRows];
  const hasMarks = topics.isOn && topics.view === ALL_TOPICS;
  const marks = hasMarks ? topicDividers(shown, topics) : undefined;
  const entries = buildTimelineEntries(shown, unreadAnchorKey, !timeline.hasMoreOlder, motions, marks);
  const detail = useChatState((state) => state.detail);
  const allRows = filterVisibleRows(timeline.rows, detail);
  const { jump, isJumpPending } = useJumps(list, topics.view);
  const lastReport = useRef<ViewportReport | null>(null);
  const isInView = (messageId: string) =>
    Boolean(lastReport.current?.visible.some(({ entry }) => entry.row.messageId === messageId));
  const attention = useAttention(allRows, start.readTo, jump, isInView);
  const reading = useReadTracking(allRows, topics, timeline, start, {
    ...{ list, isJumpPending },
    goToUnread: (key) => list.current?.place({ key, top: coveredTop + UNREAD_GAP }),
    onLook: attention.seeInView,
  });
  const datePill = useDatePill();
  const noticeReaderMove = useScrollActivity();
  const noticeMove = (move: ScrollPhase) => {
    preserveScrollPosition(chatId);
    noticeReaderMove(move);
  };
  const [edge, setEdge] = useState<'start' | 'end' | null>(null);

  const letEmojisPlay = () =>
    setVisibleAnimatedEmojiMessages(lastReport.current?.visible.map(({ entry }) => entry.key) ?? []);

  useSettledStart(start, timeline.opening, wish, onPositioned);
  useJumpToTarget(jump, target, jumpAt);
  usePendingJump(jump);
  useMatchJumps(jump);

  const goToEnd = async (animated: boolean) => {
    const store = useMessageStore.getState();
    const isFar = store.byConversation[chatId]?.hasMoreNewer;
    if (isFar) await store.returnToLiveTail(view.context());
    list.current?.scrollToEnd({ animated: animated && !isFar });
  };
  const isActive = useMessageStore((state) => state.activeConversationId === chatId);
  const playAgain = useEffectEvent(letEmojisPlay);
  useEffect(() => {
    if (isActive) playAgain();
  }, [isActive]);
  useEffect(() => {
    view.timeline = {
      rows,
      scrollToMessage: jump,
      scrollToNewest: ({ animated = true } = {}) => void goToEnd(animated),
      markReadToEnd: reading.markReadToEnd,
    };
    return () => {
      view.timeline = null;
    };
  });

  const [newKeys, setNewKeys] = useRecentMessageKeys();
  useArrivals(rows, isDetached, {
    onWritten: () => {
      setNewKeys([stableKey(rows[0]!)]);
      list.current?.scrollToEnd({ animated: true });
      reading.markReadToEnd();
    },
    onArrival: (arrived) => {
      setNewKeys(arrived.map(stableKey));
      if (arrived.some((row) => row.isOwn)) {
        list.current?.scrollToEnd({ animated: true, yields: true });
        return;
      }
      const { atLiveEnd, unreadAnchorKey: shownAnchor } = view.store.getState();
      const away = arrived.filter((row) => awayArrivalKeys.has(row.key));
      if (away.length === 0) hapticTap();
      const firstUnread = (atLiveEnd ? away : arrived).at(-1);
      if (firstUnread && !shownAnchor) view.store.setState({ unreadAnchorKey: firstUnread.key });
    },
  });

  const report = (seen: ViewportReport) => {
    lastReport.current = seen;
    const atLiveEnd = seen.toEnd <= AT_END_PX && !isDetached;
    view.store.setState((state) => (state.atLiveEnd === atLiveEnd ? state : { atLiveEnd }));
    const store = useMessageStore.getState();
    // Another chat may cover this one.
    if (store.activeConversationId === chatId) {
      store.setActiveConversationAtBottom(atLiveEnd);
      letEmojisPlay();
    }
    setEdge(seen.toStart <= EDGE_PX ? 'start' : seen.toEnd <= EDGE_PX ? 'end' : null);
    rememberPosition(placeOf(chatId, topics), seen, atLiveEnd);
    reading.noticeView(seen);
    noteReactionScrollActivity();
    datePill.notice(seen);
    loadMoreHistory(view.context(), seen, topics, reading.needsOlderHistory());
  };
  // Retries a page that failed to load.
  const isOnline = useConnectionStore((state) => state.isOnline);
  const continueLoading = useEffectEvent(() => {
    if (!lastReport.current) return;
    loadMoreHistory(view.context(), lastReport.current, topics, reading.needsOlderHistory());
  });
  useEffect(() => {
    if (isOnline) continueLoading();
  }, [isOnline]);
  // A page without messages of the open topic does not change the list, whose reports trigger the next page.
  useLoadPageByPage(timeline, topics.isByTopic, continueLoading);
  const closesPanel = useClosePanelOnTouch();

  return (
    <View style={styles.timeline} {...closesPanel}>
      <TimelineList
        ref={list}
        entries={entries}
        renderEntry={renderTimelineEntry}
        start={start.place}
        followsEnd={followsEnd}
        hasSenders={hasSenders}
        coveredTop={coveredTop}
        coveredBottom={coveredBottom}
        footer={
          <>
            {hasMarks && topics.canCreate && !isDetached ? <NewThreadCard /> : null}
            <JumpButtonsSpacer attention={attention} />
          </>
        }
        onReport={report}
        onScrollPhase={noticeMove}
      />
      <NewMessageAnnouncer rows={rows.filter((row) => newKeys.includes(stableKey(row)))} />
      {timeline.isLoadingOlder && edge === 'start' ? (
        <PageSpinner place={{ top: coveredTop + 16, transform: BESIDE_DATE }} />
      ) : null}
      {timeline.isLoadingNewer && edge === 'end' ? (
        <PageSpinner place={{ bottom: coveredBottom + 8 }} />
      ) : null}
      <DatePill pill={datePill} />
      <JumpButtons
        coveredBottom={coveredBottom}
        isDetached={isDetached}
        attention={attention}
        onGoDown={() => void goToEnd(false).then(reading.markReadToEnd)}
      />
    </View>
  );
}

/** The date of the first messages is centred, and can be as long as "28 сентября 2024 г." */
const BESIDE_DATE = [{ translateX: 108 }];

/** Only users at the edge of the loaded history are waiting for more. */
function PageSpinner({ place }: { place: ViewStyle }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.spinner, place]}>
      <ActivityIndicator color={colors.accent} />
    </View>
  );
}

function useSettledStart(
  { unreadAnchorKey }: TimelineStart,
  opening: number,
  wish: string,
  onPositioned?: () => void,
) {
  const { store } = useChatView();
  const settle = useEffectEvent(() => {
    const isOpenedAnew = store.getState().lastShown?.opening !== opening;
    if (unreadAnchorKey || isOpenedAnew) store.setState({ unreadAnchorKey });
    onPositioned?.();
  });
  useEffect(() => {
    settle();
    return () => {
      // The next opening must not treat these messages as new.
      justSentClientIds.clear();
      awayArrivalKeys.clear();
    };
  }, []);
  useEffect(() => store.setState({ lastShown: { opening, wish } }), [store, opening, wish]);
}

function rememberPosition(place: string, { visible }: ViewportReport, atLiveEnd: boolean) {
  const [first] = visible;
  if (atLiveEnd || !first) return saveScrollPosition(place, null);
  saveScrollPosition(place, { key: first.entry.key, top: first.top, messageId: first.entry.row.messageId });
}

const useStyles = makeStyles((colors) => ({
  timeline: { flex: 1, overflow: 'hidden' },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  spinner: {
    position: 'absolute',
    alignSelf: 'center',
    padding: 6,
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
  },
}));
