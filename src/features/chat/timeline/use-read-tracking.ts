import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isChatOpening } from '@/features/navigation/open-chat';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConversationListStore } from '@/store/conversation-list-store';
import {
  isChatInView,
  markConversationReadProgressive,
  ownReadMark,
  ReadProgress,
  useMessageStore,
} from '@/store/message-store';
import { MAIN_THREAD_KEY, seenAboveReadMark, useBotThreadReadStore } from '@/store/thread-read-store';
import { timeLeft } from '@/tools/is-over';
import { useChatState, useChatView } from '../chat-view';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';
import { threadKeyOf } from '../threads/thread-stats';
import { filterRowsByThread, mayHaveOlder, type ShownThreads } from '../threads/topic-view';
import { isUnreadSearchOver } from './load-more-history';
import {
  AT_END_PX,
  type TimelineListHandle,
  type ViewportReport,
  type VisibleEntry,
} from './timeline-list-types';
import type { TimelineStart } from './timeline-start';

/** A position in view for less than this does not count: the user may be on the way elsewhere. */
const MIN_VIEW_MS = 400;

/** A range from one message to a newer one. */
interface MessageRange {
  from: bigint;
  to: bigint;
}

/** Returns the unread count in the chat list. Null for comments, which are in no list. */
const getListedUnread = (chatId: string, { conversations } = useConversationListStore.getState()) =>
  conversations.find(({ conversationId }) => conversationId === chatId)?.unreadCount ?? null;
export const useListedUnread = (chatId: string) =>
  useConversationListStore((state) => getListedUnread(chatId, state));

/** Returns how many messages have arrived after the loaded ones, if no list counts them. */
export const countArrivedBelow = (timeline: ConversationTimeline | undefined, listedUnread: number | null) =>
  timeline?.hasMoreNewer && listedUnread === null ? timeline.pendingNewerCount : 0;

/** Returns the messages that are at least half in view. */
const findSeenEntries = ({ visible, height }: ViewportReport): VisibleEntry[] =>
  visible.filter(({ entry, top, bottom }) => {
    const inView = Math.min(bottom, height) - Math.max(top, 0);
    return entry.row.sequence !== null && inView >= Math.min(bottom - top, height) / 2;
  });

const getRange = (entries: VisibleEntry[]): MessageRange | null => {
  const oldest = entries[0]?.entry.row;
  const newest = entries.at(-1)?.entry.row;
  return oldest && newest ? { from: BigInt(oldest.sequence!), to: BigInt(newest.sequence!) } : null;
};

const containsRange = (outer: MessageRange, inner: MessageRange) =>
  outer.from <= inner.from && inner.to <= outer.to;
const mergeRanges = (a: MessageRange, b: MessageRange): MessageRange => {
  const startsFirst = a.from < b.from ? a : b;
  const endsLast = a.to > b.to ? a : b;
  return { from: startsFirst.from, to: endsLast.to };
};

interface ReadTrackingOptions {
  list: React.RefObject<TimelineListHandle | null>;
  /** The user is waiting for another message of the chat to load. */
  isJumpPending(): boolean;
  goToUnread(key: string): void;
  /** Called when the user looks at what is in view. */
  onSeen(): void;
}

/**
 * Decides what counts as read. A message does once it was in view in a chat that the user is looking at: the
 * window is focused and unlocked, nothing covers the chat, and the user is not on the way elsewhere. Other
 * code never has to pause this: anything on top of the messages covers them, and every new position takes a
 * moment to count.
 *
 * Without having been in view, only these count as read:
 * - messages that the user scrolls past;
 * - everything, when the user jumps to the newest message with the button, writes a message, or marks the
 *   chat as read in the chat list;
 * - messages read on another of the user's devices;
 * - messages above the oldest one found by a search for the first unread message.
 *
 * `rows` are those of the whole chat, whatever topic is open: the chat has a single read mark, right before
 * the first message that the user has not seen.
 */
export function useReadTracking(
  rows: MessageRow[],
  topics: ShownThreads,
  timeline: ConversationTimeline,
  start: TimelineStart,
  { list, isJumpPending, goToUnread, onSeen }: ReadTrackingOptions,
) {
  const { chatId, store } = useChatView();
  const { hasMoreNewer, readElsewhere } = timeline;
  const isNoticesChat = useChatState(({ detail }) => detail?.type === 'system');
  const [progress] = useState(
    () =>
      new ReadProgress(start.readTo, timeline.unreadCount, {
        isOneTopic: topics.isByTopic,
        onCount: (unreadInChat, unreadBelow) => store.setState({ unreadInChat, unreadBelow }),
      }),
  );
  const hasSeenEnd = useRef(false);
  const lastReport = useRef<ViewportReport>(null);
  /** What is in view, and what the user has scrolled past since they last looked. */
  const passedRange = useRef<MessageRange>(null);
  /** The user has scrolled the list to its position, and may have let go since. */
  const isUserPosition = useRef(false);
  /** Null while the user is not looking. */
  const lookingSince = useRef<number>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** The first message that has arrived since the user last looked, or moved the list. */
  const firstNewPosition = useRef<bigint>(undefined);
  /** Messages have arrived, and the list has not reported yet whether the first of them is in view. */
  const hasNewMessages = useRef(false);

  /** Returns the first message of the displayed topic that has arrived since the last call. */
  const updateProgress = (loaded: MessageRow[], loadedTimeline: ConversationTimeline) => {
    const displayedRows = new Set(filterRowsByThread(loaded, topics));
    // The previous topic counts what was in view only when it closes, and this one has rendered by then.
    for (const position of seenAboveReadMark(chatId)) progress.seen.add(position);
    const { skippedTo = {} } = useBotThreadReadStore.getState().byChat[chatId] ?? {};
    const isSkipped = (row: MessageRow) =>
      BigInt(row.sequence!) <= (skippedTo[threadKeyOf(row, topics.topics)] ?? -1n);
    return progress.load(
      loaded,
      {
        reachesStart: !loadedTimeline.hasMoreOlder,
        reachesEnd: !loadedTimeline.hasMoreNewer,
        reachesTopicStart: topics.isByTopic && !mayHaveOlder(loadedTimeline, topics),
        isSearched: topics.isByTopic && isUnreadSearchOver(loadedTimeline),
      },
      {
        isInTopic: (row) => displayedRows.has(row),
        isSkipped,
        isNoticesChat,
        isListed: getListedUnread(chatId) !== null,
      },
    );
  };

  const showUnreadDivider = (first: bigint) => {
    const row = rows.find(({ sequence }) => sequence === String(first));
    if (row) store.setState(({ unreadAnchorKey }) => ({ unreadAnchorKey: unreadAnchorKey ?? row.key }));
    return row;
  };

  /** Counts new rows before the list reports which of them are in view. */
  const countNewRows = useEffectEvent(() => {
    const wasSearching = topics.isByTopic && progress.lacksUnread;
    const mayHaveUnseenBelow = topics.isByTopic && progress.mayHaveUnseenBelow;
    let firstNew = updateProgress(rows, timeline);
    if (mayHaveUnseenBelow && progress.firstUnseen) {
      showUnreadDivider(progress.firstUnseen);
      // A list that has just opened at its end may follow it past these messages, so the user is taken back
      // to the first one, but not from a jump to another message.
      if (!isJumpPending()) firstNew = progress.firstUnseen;
    }
    if (firstNew) {
      const isPreviousUnread =
        firstNewPosition.current !== undefined && firstNewPosition.current > progress.readTo;
      if (!isPreviousUnread) firstNewPosition.current = firstNew;
      hasNewMessages.current = true;
    }
    if (!isChatInView(chatId)) lookingSince.current = null;
    if (!wasSearching || progress.lacksUnread || !lastReport.current) return scheduleCheck();
    // The topic starts where the search ended. The list reports nothing for a page without its messages.
    firstNewPosition.current = progress.firstUnseen;
    hasNewMessages.current = true;
    onViewportReport(lastReport.current);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: everything that changes what is loaded, or how it counts
  useLayoutEffect(
    () => countNewRows(),
    [rows, hasMoreNewer, timeline.hasMoreOlder, isNoticesChat, topics.topics],
  );

  /**
   * Reports to the chat list and the server how far the user has read. At the newest message, with nothing
   * left unread, they are notified in any case: they may still count messages that were read long ago.
   */
  const reportRead = (newest?: bigint) => {
    useBotThreadReadStore.getState().markRead(chatId, progress.seen);
    const hasReadAll = newest !== undefined && progress.unseenCount === 0;
    if (hasReadAll) progress.markAllRead(newest);
    const { readTo } = progress;
    const isReported = readTo === start.readTo || readTo <= (ownReadMark(chatId) ?? 0n);
    if (isReported && !hasReadAll) return;
    const arrivedCount = countArrivedBelow(timeline, getListedUnread(chatId));
    markConversationReadProgressive(chatId, String(readTo), progress.unreadCount + arrivedCount);
  };

  /**
   * Returns whether older unread messages may be missing. The chat list does not count messages that arrive
   * in view, so a matching count is no proof.
   */
  const mayMissUnread = () =>
    progress.needsConfirmation && !timeline.isAnchorEstimated && !isUnreadSearchOver(timeline);

  /** Delayed, unless the list reports earlier: measuring what covers a changing chat costs a frame. */
  const scheduleCheck = (delay = MIN_VIEW_MS) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(checkView, delay);
  };

  /** A user who keeps scrolling while another position is still loading is reading here. */
  const isLooking = () => {
    if (!isChatInView(chatId)) return false;
    const isLoadingElsewhere = isChatOpening() || isJumpPending();
    return lastReport.current?.isUserScroll || !isLoadingElsewhere;
  };

  /** Leaves out entries covered at an edge of the view, such as the newest messages below suggestions. */
  const filterUncovered = (entries: VisibleEntry[]) => {
    const isInSight = (entry: VisibleEntry) => Boolean(list.current?.isInSight(entry));
    const first = entries.findIndex(isInSight);
    return first < 0 ? [] : entries.slice(first, entries.findLastIndex(isInSight) + 1);
  };

  /** Repeats until the user can see everything: nothing reports what covers the chat, or for how long. */
  const checkView = useEffectEvent(({ isLeaving = false } = {}) => {
    clearTimeout(timer.current);
    const viewport = lastReport.current;
    if (!viewport || viewport.isSettling || viewport.isSliding) return;
    const entries = findSeenEntries(viewport);
    if (entries.length === 0) return;
    const uncovered = isLooking() ? filterUncovered(entries) : [];
    const inView = getRange(uncovered);
    if (!inView) {
      passedRange.current = getRange(entries);
      lookingSince.current = null;
      return scheduleCheck();
    }
    // Messages that the user scrolls past count as read, but not those that the list itself skips.
    const previousRange = passedRange.current ?? inView;
    isUserPosition.current =
      viewport.isUserScroll || (isUserPosition.current && containsRange(previousRange, inView));
    passedRange.current = isUserPosition.current ? mergeRanges(previousRange, inView) : inView;
    lookingSince.current ??= Date.now();
    const remainingMs = timeLeft(
      Math.max(lookingSince.current, list.current!.getPositionedAt()),
      MIN_VIEW_MS,
    );
    if (remainingMs > 0 && !isLeaving) return scheduleCheck(remainingMs);
    progress.markSeen(passedRange.current.from, passedRange.current.to);
    passedRange.current = inView;
    firstNewPosition.current = undefined;
    const isAtEnd = progress.unseenCount === 0 && !mayMissUnread() && store.getState().atLiveEnd === true;
    const hasJustReachedEnd = isAtEnd && !hasSeenEnd.current;
    reportRead(hasJustReachedEnd ? inView.to : undefined);
    hasSeenEnd.current ||= isAtEnd;
    onSeen();
    if (uncovered.length < entries.length) scheduleCheck();
  });
  /** When a topic is left, everything in view counts as seen, however briefly. The list is still mounted. */
  const finishTopic = useEffectEvent(() => {
    if (topics.isByTopic && lookingSince.current !== null) checkView({ isLeaving: true });
    clearTimeout(timer.current);
  });
  useLayoutEffect(() => () => finishTopic(), []);

  /**
   * Puts the unread divider above new messages that are out of view. If the list has followed its end past
   * the first of them, scrolls back to it.
   */
  const revealNewMessages = (first: bigint, { from, to }: MessageRange, { toEnd }: ViewportReport) => {
    const isInView = from <= first && first <= to;
    if (isInView) return;
    const row = showUnreadDivider(first);
    const hasFollowedEndPastFirst = first < from && toEnd <= AT_END_PX;
    if (row && hasFollowedEndPastFirst) goToUnread(stableKey(row));
  };

  const onViewportReport = (viewport: ViewportReport) => {
    lastReport.current = viewport;
    if (viewport.isSettling) return;
    const inView = getRange(findSeenEntries(viewport));
    if (hasNewMessages.current && firstNewPosition.current && inView)
      revealNewMessages(firstNewPosition.current, inView, viewport);
    hasNewMessages.current = false;
    if (viewport.isUserScroll) firstNewPosition.current = undefined;
    checkView();
  };

  const markReadToEnd = () => {
    const loaded = useMessageStore.getState().byConversation[chatId];
    const newest = loaded && !loaded.hasMoreNewer && newestSequence(filterRowsByThread(loaded.rows, topics));
    if (!newest) return;
    updateProgress(loaded.rows, loaded); // the newest messages may not have rendered yet
    progress.markDisplayedRead(BigInt(newest));
    firstNewPosition.current = undefined;
    if (topics.isByTopic) {
      useBotThreadReadStore.getState().skipTo(chatId, topics.view ?? MAIN_THREAD_KEY, BigInt(newest));
    }
    reportRead(BigInt(newest));
  };

  const applyRemoteRead = useEffectEvent((position: bigint) => {
    if (position <= progress.readTo) return;
    progress.markAllRead(position);
    const hasReadAllRows = position >= BigInt(newestSequence(rows) ?? 0);
    // The chat list may have subtracted them already. Comments are in no list: most likely none are left.
    const remainingUnread = getListedUnread(chatId) ?? (hasReadAllRows ? 0 : null);
    if (remainingUnread !== null) progress.setListedCount(remainingUnread);
    checkView(); // what is in view may directly follow what was read there
  });
  useEffect(() => {
    if (readElsewhere) applyRemoteRead(BigInt(readElsewhere));
  }, [readElsewhere]);
  // Subscribes without a hook: the count changes with each message read, and does not affect rendering here.
  useEffect(() => {
    let lastListedCount: number | null = null;
    const syncCount = () => {
      const listedCount = getListedUnread(chatId);
      if (listedCount !== null && listedCount !== lastListedCount) progress.setListedCount(listedCount);
      lastListedCount = listedCount;
    };
    syncCount();
    return useConversationListStore.subscribe(syncCount);
  }, [progress, chatId]);

  return {
    onViewportReport,
    markReadToEnd,
    /** Returns whether only older history can show how far the user has read, wherever they are. */
    needsOlderHistory: () => mayMissUnread() || (topics.isByTopic && progress.lacksUnread),
  };
}
