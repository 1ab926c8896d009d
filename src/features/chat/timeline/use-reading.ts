import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isChatComing } from '@/features/navigation/open-chat';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConversationListStore } from '@/store/conversation-list-store';
import {
  isChatInView,
  markConversationReadProgressive,
  ownReadMark,
  ReadProgress,
  useMessageStore,
} from '@/store/message-store';
import { MAIN_THREAD_KEY, seenAbove, useBotThreadReadStore } from '@/store/thread-read-store';
import { timeLeft } from '@/tools/is-over';
import { useChatState, useChatView } from '../contract';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';
import { threadKeyOf } from '../threads/thread-figures';
import { mayHaveOlder, rowsInView, type ShownThreads } from '../threads/topic-view';
import { isUnreadSearchOver } from './load-more-history';
import type { TimelineStart } from './start';
import {
  AT_END_PX,
  type TimelineListHandle,
  type ViewReport,
  type VisibleEntry,
} from './timeline-list-types';

/** Whoever looks at a place for less than this may be on his way elsewhere. */
const LOOK_MS = 400;

/** From one message to a newer one. */
interface Stretch {
  from: bigint;
  to: bigint;
}

/** What the list of chats tells of this one. Null for comments, which are in no list. */
const listedUnread = (chatId: string, { conversations } = useConversationListStore.getState()) =>
  conversations.find(({ conversationId }) => conversationId === chatId)?.unreadCount ?? null;
export const useListedUnread = (chatId: string) =>
  useConversationListStore((state) => listedUnread(chatId, state));

/** What has come below the loaded messages, where no list counts it. */
export const arrivedBelow = (timeline: ConversationTimeline | undefined, listed: number | null) =>
  timeline?.hasMoreNewer && listed === null ? timeline.pendingNewerCount : 0;

/** The messages of which at least half is in view. */
const seenIn = ({ visible, height }: ViewReport): VisibleEntry[] =>
  visible.filter(({ entry, top, bottom }) => {
    const inView = Math.min(bottom, height) - Math.max(top, 0);
    return entry.row.sequence !== null && inView >= Math.min(bottom - top, height) / 2;
  });

const stretchOf = (entries: VisibleEntry[]): Stretch | null => {
  const [from, to] = [entries[0], entries.at(-1)].map((one) => one && BigInt(one.entry.row.sequence!));
  return from && to ? { from, to } : null;
};

const isWithin = ({ from, to }: Stretch, inner: Stretch) => from <= inner.from && inner.to <= to;
const ascending = (one: bigint, other: bigint) => Number(one - other);
const spanOf = (one: Stretch, other: Stretch): Stretch => {
  const ends = [one.from, one.to, other.from, other.to].sort(ascending);
  return { from: ends[0]!, to: ends[3]! };
};

interface Surroundings {
  list: React.RefObject<TimelineListHandle | null>;
  /** He waits for another message of the chat, which is being loaded. */
  isOnWay(): boolean;
  goToUnread(key: string): void;
  /** He looks at what is in view. */
  onLook(): void;
}

/**
 * What counts as read. A message does when it was in view, in a chat that the reader looks at: the window is in front and
 * unlocked, nothing lies above the chat, and he is not on his way elsewhere. Nobody has to hold this up: whatever lies
 * above the messages covers them, and wherever the list was put, or he comes to, takes a moment to count.
 *
 * Without having been in view only these do:
 * - what he himself scrolls past;
 * - all there is, when he goes to the newest message by the button, writes, or says so in the list of chats;
 * - what another device of his has read;
 * - what lies above the oldest message that a search for the first unread one has found.
 *
 * `rows` are those of the whole chat, whatever topic is open: it has one read mark, which stands before the first message
 * that he has not seen.
 */
export function useReading(
  rows: MessageRow[],
  topics: ShownThreads,
  timeline: ConversationTimeline,
  start: TimelineStart,
  { list, isOnWay, goToUnread, onLook }: Surroundings,
) {
  const { chatId, store } = useChatView();
  const { hasMoreNewer, readElsewhere } = timeline;
  const isNoticesChat = useChatState(({ detail }) => detail?.type === 'system');
  const [progress] = useState(
    () =>
      new ReadProgress(
        start.readTo,
        timeline.unreadCount,
        new Set(),
        topics.isByTopic,
        (unreadInChat, unreadBelow) => store.setState({ unreadInChat, unreadBelow }),
      ),
  );
  const hasSeenEnd = useRef(false);
  const report = useRef<ViewReport>(null);
  /** What is in view, and what he has scrolled past since he was last seen to look. */
  const passed = useRef<Stretch>(null);
  /** He has scrolled to where the list stands, and may have let it go since. */
  const isOwnWay = useRef(false);
  /** Null while he does not look. */
  const looksSince = useRef<number>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** The first of the messages that have come since he last looked, or moved the list himself. */
  const firstNew = useRef<bigint>(undefined);
  /** The list has yet to report whether that is in view. */
  const hasNews = useRef(false);

  const load = (loaded: MessageRow[], reached: ConversationTimeline) => {
    const here = new Set(rowsInView(loaded, topics));
    // The topic before counts what was in view only when it is left, and this one is drawn by then.
    for (const position of seenAbove(chatId)) progress.seen.add(position);
    const { doneTo = {} } = useBotThreadReadStore.getState().byChat[chatId] ?? {};
    const isDone = (row: MessageRow) =>
      BigInt(row.sequence!) <= (doneTo[threadKeyOf(row, topics.topics)] ?? -1n);
    return progress.load(
      loaded,
      {
        toStart: !reached.hasMoreOlder,
        toEnd: !reached.hasMoreNewer,
        toTopicStart: topics.isByTopic && !mayHaveOlder(reached, topics),
        isSearched: topics.isByTopic && isUnreadSearchOver(reached),
      },
      { isHere: (row) => here.has(row), isDone, isNoticesChat, isListed: listedUnread(chatId) !== null },
    );
  };

  const putRuleAbove = (first: bigint) => {
    const row = rows.find(({ sequence }) => sequence === String(first));
    if (row) store.setState(({ unreadAnchorKey }) => ({ unreadAnchorKey: unreadAnchorKey ?? row.key }));
    return row;
  };

  /** Counts new rows before the list reports which of them are in view. */
  const takeIn = useEffectEvent(() => {
    const wasSearching = topics.isByTopic && progress.lacksUnread;
    const mayBeginBelow = topics.isByTopic && progress.mayBeginBelow;
    let first = load(rows, timeline);
    if (mayBeginBelow && progress.first) {
      putRuleAbove(progress.first);
      // A list that has just opened at its end follows it past them. Whoever goes elsewhere is not taken back.
      if (!isOnWay()) first = progress.first;
    }
    if (first) {
      if (!firstNew.current || firstNew.current <= progress.readTo) firstNew.current = first;
      hasNews.current = true;
    }
    if (!isChatInView(chatId)) looksSince.current = null;
    if (!wasSearching || progress.lacksUnread || !report.current) return lookSoon();
    // Where the search has ended the topic begins. Of a page without messages of it the list reports nothing.
    firstNew.current = progress.first;
    hasNews.current = true;
    noticeView(report.current);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever changes what is loaded, or where it stands
  useLayoutEffect(() => takeIn(), [rows, hasMoreNewer, timeline.hasMoreOlder, isNoticesChat, topics.topics]);

  /**
   * Tells the list of chats and the server how far he has read. When he is at the newest message and nothing waits, they
   * hear of it in any case: they may still count something that was read long ago.
   */
  const tell = (newest?: bigint) => {
    useBotThreadReadStore.getState().markRead(chatId, progress.seen);
    const isDone = newest !== undefined && progress.count === 0;
    if (isDone) progress.finish(newest);
    const mark = progress.readTo;
    const isKnown = mark === start.readTo || mark <= (ownReadMark(chatId) ?? 0n);
    if (isKnown && !isDone) return;
    const arrived = arrivedBelow(timeline, listedUnread(chatId));
    markConversationReadProgressive(chatId, String(mark), progress.total + arrived);
  };

  /** Something older may wait: the list counts nothing that he sees come, so what has come stands for it in the number. */
  const lacksProof = () => progress.lacksProof && !timeline.isPlaceGuessed && !isUnreadSearchOver(timeline);

  /** Unless the list reports before: to measure what lies above the chat while it changes costs a frame. */
  const lookSoon = (wait = LOOK_MS) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(look, wait);
  };

  /** Who scrolls on while another place is still to come reads here. */
  const isLooking = () =>
    isChatInView(chatId) && (report.current?.isByHand || !(isChatComing() || isOnWay()));

  /** Without what lies below something at an edge of the view, as the newest messages do below suggestions. */
  const uncovered = (entries: VisibleEntry[]) => {
    const isInSight = (entry: VisibleEntry) => Boolean(list.current?.isInSight(entry));
    const first = entries.findIndex(isInSight);
    return first < 0 ? [] : entries.slice(first, entries.findLastIndex(isInSight) + 1);
  };

  /** Asks again as long as he does not see all: nobody tells what lies above the chat, or when it goes. */
  const look = useEffectEvent((isLeaving = false) => {
    clearTimeout(timer.current);
    const { current: now } = report;
    const entries = now && !now.isSettling && !now.isSliding ? seenIn(now) : [];
    if (entries.length === 0) return;
    const seen = isLooking() ? uncovered(entries) : [];
    const inView = stretchOf(seen);
    if (!inView) {
      passed.current = stretchOf(entries);
      looksSince.current = null;
      return lookSoon();
    }
    const before = passed.current ?? inView;
    isOwnWay.current = report.current!.isByHand || (isOwnWay.current && isWithin(before, inView));
    passed.current = isOwnWay.current ? spanOf(before, inView) : inView;
    looksSince.current ??= Date.now();
    const rest = timeLeft(Math.max(looksSince.current, list.current!.placedAt()), LOOK_MS);
    if (rest > 0 && !isLeaving) return lookSoon(rest);
    progress.see(passed.current.from, passed.current.to);
    passed.current = inView;
    firstNew.current = undefined;
    const isAtEnd = progress.count === 0 && !lacksProof() && store.getState().atLiveEnd === true;
    tell(isAtEnd && !hasSeenEnd.current ? inView.to : undefined);
    hasSeenEnd.current ||= isAtEnd;
    onLook();
    if (seen.length < entries.length) lookSoon();
  });
  /** Whoever leaves a topic has seen what is in view, if only for a moment. The list is still there. */
  const leave = useEffectEvent(() => {
    if (topics.isByTopic && looksSince.current !== null) look(true);
    clearTimeout(timer.current);
  });
  useLayoutEffect(() => () => leave(), []);

  /**
   * New messages that are out of view get the unread rule above them. If the list has followed its end past the first
   * of them, it scrolls back to it.
   */
  const showNews = (first: bigint, { from, to }: Stretch, { toEnd }: ViewReport) => {
    if (first >= from && first <= to) return;
    const row = putRuleAbove(first);
    if (row && first < from && toEnd <= AT_END_PX) goToUnread(stableKey(row));
  };

  const noticeView = (now: ViewReport) => {
    report.current = now;
    if (now.isSettling) return;
    const inView = stretchOf(seenIn(now));
    if (hasNews.current && firstNew.current && inView) showNews(firstNew.current, inView, now);
    hasNews.current = false;
    if (now.isByHand) firstNew.current = undefined;
    look();
  };

  const readToEnd = () => {
    const loaded = useMessageStore.getState().byConversation[chatId];
    const newest = loaded && !loaded.hasMoreNewer && newestSequence(rowsInView(loaded.rows, topics));
    if (!newest) return;
    load(loaded.rows, loaded); // the newest messages may not be drawn yet
    progress.pass(BigInt(newest));
    firstNew.current = undefined;
    if (topics.isByTopic) {
      useBotThreadReadStore.getState().finish(chatId, topics.view ?? MAIN_THREAD_KEY, BigInt(newest));
    }
    tell(BigInt(newest));
  };

  const finishElsewhere = useEffectEvent((position: bigint) => {
    if (position <= progress.readTo) return;
    progress.finish(position);
    const isBeyond = position >= BigInt(newestSequence(rows) ?? 0);
    // The list may have left them out before. Of comments none tells how many are left beyond the loaded ones: most likely none.
    const left = listedUnread(chatId) ?? (isBeyond ? 0 : null);
    if (left !== null) progress.correct(left);
    look(); // what is in view may follow directly on what was read there
  });
  useEffect(() => {
    if (readElsewhere) finishElsewhere(BigInt(readElsewhere));
  }, [readElsewhere]);
  // No hook: the count changes with each message that he reads, and nothing here is drawn with it.
  useEffect(() => {
    let last: number | null = null;
    const follow = () => {
      const now = listedUnread(chatId);
      if (now !== null && now !== last) progress.correct(now);
      last = now;
    };
    follow();
    return useConversationListStore.subscribe(follow);
  }, [progress, chatId]);

  return {
    noticeView,
    readToEnd,
    /** How far he has read shows only in older history, wherever he is. */
    lacksOlder: () => lacksProof() || (topics.isByTopic && progress.lacksUnread),
  };
}
