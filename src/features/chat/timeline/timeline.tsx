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
import { getTopicDividers } from '../threads/topic-dividers';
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
  const loaded = useFrozenWhileLeaving(useMessageStore((state) => state.byConversation[chatId]));
  // A chat that is open below another one can be opened again without unmounting in between.
  return <OpenedTimeline key={loaded?.opening} {...props} loaded={loaded} />;
}

type OpenedTimelineProps = TimelineProps & { loaded: ConversationTimeline | undefined };

function OpenedTimeline({ loaded, ...requestedProps }: OpenedTimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { chatId, store } = view;
  const [previouslyShown] = useState(() => {
    const { atLiveEnd, lastShown, unreadInChat } = store.getState();
    const hasShownMessages = atLiveEnd !== null;
    return hasShownMessages ? { ...lastShown, unreadCount: unreadInChat } : null;
  });
  const jumpKey = getJumpKey(requestedProps);
  // A requested jump happens only once.
  const hasJumped = jumpKey === previouslyShown?.jumpKey;
  const props = hasJumped ? { ...requestedProps, target: undefined } : requestedProps;
  // After search results or another topic, return to the user's position, not to where the chat opens.
  const isReturning = previouslyShown && loaded?.opening === previouslyShown.opening;
  const timeline =
    isReturning && loaded
      ? { ...loaded, unreadAnchorSequence: null, unreadCount: previouslyShown.unreadCount }
      : loaded;
  const detail = useChatState((state) => state.detail);
  const { topics } = props;
  const rows = filterRowsByThread(filterVisibleRows(timeline?.rows ?? [], detail), topics);
  const hasPendingJump = useChatState(({ pendingJumpTarget }) => pendingJumpTarget !== null);
  const hasTarget = props.target !== undefined;
  const savedPosition = useSavedScrollPosition(
    timeline,
    rows,
    getPositionKey(chatId, topics),
    hasTarget || hasPendingJump,
    () => hasUnreadInTopic(view, topics),
  );
  const hasStaleRows = useHasStaleRows(hasTarget);

  const isOnline = useConnectionStore((state) => state.isOnline);
  const isLocatingMessage = useChatState((state) => state.isLocatingMessage);
  const isSearching = useLoadFirstRows(timeline, rows.length === 0, topics, isLocatingMessage);

  const isEmptyTopic = topics.isByTopic && rows.length === 0 && timeline?.isLoadingInitial === false;
  const emptyTopicJumps = isEmptyTopic ? (
    <EmptyTopicJumps topic={topics.view} target={props.target} jumpAt={props.jumpAt} />
  ) : null;

  const isLoadingRows = !timeline || ((timeline.isLoadingInitial || isSearching) && rows.length === 0);
  if (isLoadingRows || hasStaleRows || savedPosition.isLoading || timeline.unreadAnchorPending) {
    return (
      <View style={styles.centre}>
        {emptyTopicJumps}
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  if (rows.length === 0) {
    const mayHaveMessages = !isOnline && mayHaveOlder(timeline, topics);
    return (
      <>
        {emptyTopicJumps}
        {mayHaveMessages ? <OfflinePlaceholder /> : <EmptyChat onShown={props.onPositioned} />}
      </>
    );
  }
  // The first unread message may be an estimate. Once it is known, the list restarts there.
  const listKey = timeline.isAnchorEstimated ? 'estimated' : 'known';
  return (
    <MessageTimeline
      key={listKey}
      {...props}
      jumpKey={jumpKey}
      timeline={timeline}
      rows={rows}
      savedPosition={savedPosition.position}
    />
  );
}

/** Returns the value, or the last one before the chat started to slide away. */
function useFrozenWhileLeaving<T>(value: T): T {
  const isLeaving = useChatState((state) => state.isLeaving);
  const [last, setLast] = useState<{ value: T } | null>(null);
  if (isLeaving && !last) setLast({ value });
  return last ? last.value : value;
}

/** Each topic has its own saved position. */
const getPositionKey = (chatId: string, { isByTopic, view }: ShownThreads) =>
  isByTopic ? `${chatId}/${view ?? MAIN_THREAD_KEY}` : chatId;

/** For chats whose messages were never on this device. */
function OfflinePlaceholder() {
  const styles = useStyles();
  return (
    <View style={styles.centre}>
      <NoticePill text="Сообщения появятся, когда будет связь" />
    </View>
  );
}

type MessageTimelineProps = TimelineProps & {
  jumpKey: string;
  timeline: ConversationTimeline;
  rows: MessageRow[];
  savedPosition: ChatScrollPosition | null;
};

function MessageTimeline(props: MessageTimelineProps) {
  const { timeline, rows, savedPosition, topics, target, jumpAt, jumpKey, onPositioned } = props;
  const styles = useStyles();
  const view = useChatView();
  const { chatId } = view;
  const isDetached = timeline.hasMoreNewer;
  const followsEnd = useFollowsEnd(isDetached);
  const list = useRef<TimelineListHandle>(null);
  const coveredTop = useCoveredTop();
  const coveredBottom = useCoveredBottom();
  const panelHeight = useChatState((state) => state.panelHeight);
  const [start] = useState(() => getTimelineStart(chatId, timeline, topics, rows, savedPosition, coveredTop));
  const hasSenders = useChatState(({ detail }) => hasSenderLines(detail));
  const knownAnchorKey = useChatState((state) => state.unreadAnchorKey) ?? start.unreadAnchorKey;
  // Users who have scrolled on from an estimated position are not taken back: only the unread divider moves.
  const estimatedSequence = timeline.isAnchorEstimated ? timeline.unreadAnchorSequence : null;
  const unreadAnchorKey = estimatedSequence
    ? (rows.find(({ sequence }) => sequence === estimatedSequence)?.key ?? null)
    : knownAnchorKey;
  const [renderedRows, animations] = useRowAnimations(rows, timeline.rows);
  const botDraftRows = useBotDraftRows(rows, isDetached);
  const displayedRows = [...filterRowsByThread(botDraftRows, topics), ...renderedRows];
  const showsDividers = topics.isEnabled && topics.view === ALL_TOPICS;
  const dividers = showsDividers ? getTopicDividers(displayedRows, topics) : undefined;
  const entries = buildTimelineEntries(
    displayedRows,
    unreadAnchorKey,
    !timeline.hasMoreOlder,
    animations,
    dividers,
  );
  const detail = useChatState((state) => state.detail);
  const allRows = filterVisibleRows(timeline.rows, detail);
  const { jump, isJumpPending } = useJumps(list, topics.view);
  const lastReport = useRef<ViewportReport | null>(null);
  const isInView = (messageId: string) =>
    Boolean(lastReport.current?.visible.some(({ entry }) => entry.row.messageId === messageId));
  const attention = useAttention(allRows, start.readTo, jump, isInView);
  const reading = useReadTracking(allRows, topics, timeline, start, {
    list,
    isJumpPending,
    goToUnread: (key) => list.current?.scrollToEntry({ key, top: coveredTop + UNREAD_GAP }),
    onSeen: attention.markVisibleSeen,
  });
  const datePill = useDatePill();
  const trackScroll = useScrollActivity();
  const handleScrollPhase = (phase: ScrollPhase) => {
    preserveScrollPosition(chatId);
    trackScroll(phase);
  };
  const [edge, setEdge] = useState<'start' | 'end' | null>(null);

  const playVisibleEmojis = () =>
    setVisibleAnimatedEmojiMessages(lastReport.current?.visible.map(({ entry }) => entry.key) ?? []);

  useApplyStart(start, timeline.opening, jumpKey, onPositioned);
  useJumpToTarget(jump, target, jumpAt);
  usePendingJump(jump);
  useMatchJumps(jump);

  const goToEnd = async ({ animated }: { animated: boolean }) => {
    const store = useMessageStore.getState();
    const hasMoreNewer = store.byConversation[chatId]?.hasMoreNewer;
    if (hasMoreNewer) await store.returnToLiveTail(view.context());
    list.current?.scrollToEnd({ animated: animated && !hasMoreNewer });
  };
  const isActive = useMessageStore((state) => state.activeConversationId === chatId);
  const resumeEmojis = useEffectEvent(playVisibleEmojis);
  useEffect(() => {
    if (isActive) resumeEmojis();
  }, [isActive]);
  useEffect(() => {
    view.timeline = {
      rows,
      scrollToMessage: jump,
      scrollToNewest: ({ animated = true } = {}) => void goToEnd({ animated }),
      markReadToEnd: reading.markReadToEnd,
    };
    return () => {
      view.timeline = null;
    };
  });

  const [newKeys, setNewKeys] = useRecentMessageKeys();
  useArrivals(rows, isDetached, {
    onSent: () => {
      setNewKeys([stableKey(rows[0]!)]);
      list.current?.scrollToEnd({ animated: true });
      reading.markReadToEnd();
    },
    onArrival: (arrived) => {
      setNewKeys(arrived.map(stableKey));
      if (arrived.some((row) => row.isOwn)) {
        list.current?.scrollToEnd({ animated: true, yieldsToUser: true });
        return;
      }
      const { atLiveEnd, unreadAnchorKey: shownAnchor } = view.store.getState();
      const arrivedWhileAway = arrived.filter((row) => awayArrivalKeys.has(row.key));
      if (arrivedWhileAway.length === 0) hapticTap();
      // At the end of the chat, messages count as seen on arrival if the app is in front.
      const firstUnread = (atLiveEnd ? arrivedWhileAway : arrived).at(-1);
      if (firstUnread && !shownAnchor) view.store.setState({ unreadAnchorKey: firstUnread.key });
    },
  });

  const handleReport = (viewport: ViewportReport) => {
    lastReport.current = viewport;
    const atLiveEnd = viewport.toEnd <= AT_END_PX && !isDetached;
    view.store.setState((state) => (state.atLiveEnd === atLiveEnd ? state : { atLiveEnd }));
    const store = useMessageStore.getState();
    // Another chat may cover this one.
    if (store.activeConversationId === chatId) {
      store.setActiveConversationAtBottom(atLiveEnd);
      playVisibleEmojis();
    }
    setEdge(findVisibleEdge(viewport));
    saveViewportPosition(getPositionKey(chatId, topics), viewport, atLiveEnd);
    reading.onViewportReport(viewport);
    noteReactionScrollActivity();
    datePill.onViewportReport(viewport);
    loadMoreHistory(view.context(), viewport, topics, reading.needsOlderHistory());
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
  const panelHandlers = useClosePanelOnTouch();

  return (
    <View style={styles.timeline} {...panelHandlers}>
      <TimelineList
        ref={list}
        entries={entries}
        renderEntry={renderTimelineEntry}
        start={start.position}
        followsEnd={followsEnd}
        hasSenders={hasSenders}
        coveredTop={coveredTop}
        coveredBottom={coveredBottom}
        panelHeight={panelHeight}
        footer={
          <>
            {showsDividers && topics.canCreate && !isDetached ? <NewThreadCard /> : null}
            <JumpButtonsSpacer attention={attention} />
          </>
        }
        onReport={handleReport}
        onScrollPhase={handleScrollPhase}
      />
      <NewMessageAnnouncer rows={rows.filter((row) => newKeys.includes(stableKey(row)))} />
      {timeline.isLoadingOlder && edge === 'start' ? (
        <PageSpinner style={{ top: coveredTop + 16, transform: BESIDE_DATE }} />
      ) : null}
      {timeline.isLoadingNewer && edge === 'end' ? (
        <PageSpinner style={{ bottom: coveredBottom + 8 }} />
      ) : null}
      <DatePill pill={datePill} />
      <JumpButtons
        coveredBottom={coveredBottom}
        isDetached={isDetached}
        attention={attention}
        onGoDown={() => void goToEnd({ animated: false }).then(reading.markReadToEnd)}
      />
    </View>
  );
}

/** Returns the edge of the loaded history that the user can see, if any. */
function findVisibleEdge({ toStart, toEnd }: ViewportReport): 'start' | 'end' | null {
  if (toStart <= EDGE_PX) return 'start';
  return toEnd <= EDGE_PX ? 'end' : null;
}

/** The date of the first messages is centred, and can be as long as "28 сентября 2024 г." */
const BESIDE_DATE = [{ translateX: 108 }];

/** Displayed only at the edge of the loaded history, where the user is waiting for more. */
function PageSpinner({ style }: { style: ViewStyle }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.spinner, style]}>
      <ActivityIndicator color={colors.accent} />
    </View>
  );
}

/** Sets the unread divider. If the start has none, the one from earlier in the same opening stays. */
function useApplyStart(
  { unreadAnchorKey }: TimelineStart,
  opening: number,
  jumpKey: string,
  onPositioned?: () => void,
) {
  const { store } = useChatView();
  const applyStart = useEffectEvent(() => {
    const isNewOpening = store.getState().lastShown?.opening !== opening;
    if (unreadAnchorKey || isNewOpening) store.setState({ unreadAnchorKey });
    onPositioned?.();
  });
  useEffect(() => {
    applyStart();
    return () => {
      // The next opening must not treat these messages as new.
      justSentClientIds.clear();
      awayArrivalKeys.clear();
    };
  }, []);
  useEffect(() => store.setState({ lastShown: { opening, jumpKey } }), [store, opening, jumpKey]);
}

function saveViewportPosition(positionKey: string, { visible }: ViewportReport, atLiveEnd: boolean) {
  const [first] = visible;
  if (atLiveEnd || !first) return saveScrollPosition(positionKey, null);
  saveScrollPosition(positionKey, {
    key: first.entry.key,
    top: first.top,
    messageId: first.entry.row.messageId,
  });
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
