import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isNotifiedChatComing, unreadCountOf } from '@/features/navigation/open-chat';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { isChatInView, markConversationReadProgressive, useMessageStore } from '@/store/message-store';
import { MAIN_THREAD_KEY, useBotThreadReadStore } from '@/store/thread-read-store';
import { timeLeft } from '@/tools/is-over';
import { useChatState, useChatView } from '../contract';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';
import { timeOf, wasSeenInThread } from '../threads/thread-figures';
import { mayHaveOlder, rowsInView, type ShownThreads } from '../threads/topic-view';
import { isUnreadSearchOver } from './load-more-history';
import { ReadProgress } from './read-progress';
import type { TimelineStart } from './start';
import { AT_END_PX, type ViewReport } from './timeline-list-types';

/** Places the view scrolls to by itself count as read only after they stayed in view this long. */
const HOLD_MS = 400;

/** Notices count as unread only in the chat of notices, as on the server. */
const countedIn = (rows: MessageRow[], isNoticesChat: boolean) =>
  isNoticesChat ? rows : rows.filter((row) => !row.systemNoticeType);

/** The oldest and the newest message of which at least half is in view. */
function seenIn({ visible, height }: ViewReport): { from: string; to: string } | null {
  const seen = visible.flatMap(({ entry, top, bottom }) => {
    const inView = Math.min(bottom, height) - Math.max(top, 0);
    return entry.row.sequence !== null && inView >= Math.min(bottom - top, height) / 2
      ? [entry.row.sequence]
      : [];
  });
  return seen.length > 0 ? { from: seen[0]!, to: seen.at(-1)! } : null;
}

/**
 * Tells the message store how far the chat was read, and counts what is unread. `rows` are those of the whole chat,
 * whatever topic is open: there is one read mark for all topics.
 * `hold` is called before every scroll that is not the reader's own.
 */
export function useReading(
  rows: MessageRow[],
  topics: ShownThreads,
  timeline: ConversationTimeline,
  start: TimelineStart,
  goToUnread: (key: string) => void,
) {
  const view = useChatView();
  const { hasMoreNewer } = timeline;
  const isNoticesChat = useChatState(({ detail }) => detail?.type === 'system');
  const [progress] = useState(
    () =>
      new ReadProgress(
        start.readTo,
        start.unreadCount,
        (unreadInChat, unreadBelow) => view.store.setState({ unreadInChat, unreadBelow }),
        topics.isByTopic,
      ),
  );
  const heldAt = useRef(0);
  const isOnWay = useRef(false);
  const lastReport = useRef<ViewReport>(null);
  const seen = useRef<ReturnType<typeof seenIn>>(null);
  const countHere = useRef(0);
  const hasSeenEnd = useRef(false);
  /** New messages have come since the list last reported what is in view. */
  const hasNews = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const load = (loaded: MessageRow[], reached: ConversationTimeline) => {
    const marks = useBotThreadReadStore.getState().byChat[view.chatId];
    const here = new Set(rowsInView(loaded, topics));
    countHere.current = here.size;
    return progress.load(
      countedIn(loaded, isNoticesChat),
      {
        toStart: !reached.hasMoreOlder,
        toEnd: !reached.hasMoreNewer,
        toTopicStart: topics.isByTopic && !mayHaveOlder(reached, topics),
        isSearched: topics.isByTopic && isUnreadSearchOver(reached),
      },
      {
        isHere: (row) => here.has(row),
        isSeen: (row) => wasSeenInThread(row, topics.topics, marks),
      },
    );
  };

  /** Counts new rows before the list reports which of them are in view. */
  const takeIn = useEffectEvent(() => {
    const wasSearching = progress.lacksUnread;
    const countBefore = countHere.current;
    if (load(rows, timeline)) {
      progress.loseTouch();
      hasNews.current = true;
    } else if (topics.isByTopic) {
      const isFound = wasSearching && !progress.lacksUnread; // where the search ended, the topic begins
      hasNews.current ||= isFound;
      // A change in other topics moves nothing here: no report will follow.
      if (isFound && lastReport.current && countHere.current === countBefore) noticeView(lastReport.current);
      else apply();
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever changes what is loaded, or where it stands
  useLayoutEffect(() => takeIn(), [rows, hasMoreNewer, timeline.hasMoreOlder, isNoticesChat, topics.topics]);

  /** The chat's read mark stops before the first unread message of any topic. What was read beyond it is kept apart. */
  const tell = (mark: bigint | null) => {
    const arrived = hasMoreNewer
      ? (useMessageStore.getState().byConversation[view.chatId]?.pendingNewerCount ?? 0)
      : 0;
    const { seenAhead } = progress;
    const unread = progress.count + seenAhead.count + arrived;
    if (mark !== null) markConversationReadProgressive(view.chatId, String(mark), unread);
    const ahead = seenAhead.count > 0 ? { ...seenAhead, of: unread } : undefined;
    useBotThreadReadStore.getState().setAhead(view.chatId, ahead);
  };

  const tellNothingWaits = (newest: string) =>
    tell(BigInt(newest) > progress.readTo ? BigInt(newest) : progress.readTo);

  /** False when nothing there was new to him. */
  const noteSeen = (to: string, hasSeen: () => boolean) => {
    const markBefore = progress.readTo;
    if (!hasSeen()) return false;
    const loaded = useMessageStore.getState().byConversation[view.chatId]?.rows;
    const newest = topics.isByTopic && loaded?.find(({ sequence }) => sequence === to);
    if (newest) {
      const { markRead } = useBotThreadReadStore.getState();
      markRead(view.chatId, topics.view ?? MAIN_THREAD_KEY, timeOf(newest));
    }
    tell(progress.readTo > markBefore ? progress.readTo : null);
    return true;
  };

  const look = () => {
    if (!seen.current || !isChatInView(view.chatId)) return;
    const { from, to } = seen.current;
    const hasSeenNew = noteSeen(to, () => progress.see(from, to));
    // The chat list may still count something that was read long ago: the first look at the chat's end corrects it.
    const isFirstLook =
      !hasSeenEnd.current && progress.count === 0 && view.store.getState().atLiveEnd === true;
    hasSeenEnd.current ||= isFirstLook;
    if (isFirstLook && !hasSeenNew) tellNothingWaits(to);
  };
  const isGoing = () => isOnWay.current || isNotifiedChatComing();
  const apply = useEffectEvent(() => {
    clearTimeout(timer.current);
    const rest = isGoing() ? HOLD_MS : timeLeft(heldAt.current, HOLD_MS);
    if (rest > 0) timer.current = setTimeout(apply, rest);
    else look();
  });
  /** What brings him back may be a notification, whose chat takes the place of this one in a moment. */
  const readAgain = () => {
    heldAt.current = Date.now();
    apply();
  };
  /** What is in view when a topic is left counts as read, even before `HOLD_MS` are over. */
  const leave = useEffectEvent(() => {
    clearTimeout(timer.current);
    if (topics.isByTopic && !isGoing()) look();
  });
  useEffect(() => () => leave(), []);

  /** On his way to a message that is still being loaded, the reader reads nothing, unless he scrolls meanwhile. */
  const hold = (onWay = isOnWay.current) => {
    isOnWay.current = onWay;
    heldAt.current = Date.now();
    progress.loseTouch();
  };
  const stay = () => {
    isOnWay.current = false;
  };

  /**
   * New messages that are out of view get the unread rule above them. If the list has followed its end past the first
   * of them, it scrolls back to it.
   */
  const showNews = ({ from, to }: { from: string; to: string }, { toEnd }: ViewReport) => {
    const first = rowsInView(rows, topics).find((row) => row.sequence === progress.first);
    if (!first?.sequence) return;
    const isPast = BigInt(first.sequence) < BigInt(from);
    if (!isPast && BigInt(first.sequence) <= BigInt(to)) return;
    view.store.setState(({ unreadAnchorKey }) => ({ unreadAnchorKey: unreadAnchorKey ?? first.key }));
    if (!isPast || toEnd > AT_END_PX) return;
    hold();
    goToUnread(stableKey(first));
  };

  const noticeView = (report: ViewReport) => {
    lastReport.current = report;
    seen.current = seenIn(report);
    if (hasNews.current && seen.current) showNews(seen.current, report);
    hasNews.current = false;
    apply();
  };

  /** Takes the count of unread messages off the button that leads down. */
  const countAsSeen = () => {
    const newest = newestSequence(rowsInView(rows, topics));
    if (newest) progress.seeAll(newest);
  };

  const readToEnd = () => {
    const loaded = useMessageStore.getState().byConversation[view.chatId];
    const newest = loaded && !loaded.hasMoreNewer && newestSequence(rowsInView(loaded.rows, topics));
    if (!newest) return;
    hasSeenEnd.current = true;
    // The newest messages may be loaded and not drawn yet.
    load(loaded.rows, loaded);
    const hasSeenNew = noteSeen(newest, () => progress.seeAll(newest));
    if (!hasSeenNew && progress.count === 0) tellNothingWaits(newest);
  };

  const finishElsewhere = useEffectEvent((sequence: string) => {
    if (progress.finish(sequence, unreadCountOf(view.chatId))) tell(null);
  });
  // The chat was read on another device. After a start the server tells this of every chat.
  const readElsewhere = useMessageStore(({ readElsewhere }) =>
    readElsewhere?.conversationId === view.chatId ? readElsewhere : null,
  );
  useEffect(() => {
    if (!readElsewhere) return;
    finishElsewhere(readElsewhere.sequence);
    apply(); // what is in view may follow directly on what was read there
  }, [readElsewhere]);

  return {
    ...{ hold, stay, noticeView, readAgain, countAsSeen, readToEnd },
    /** The open topic may have unread messages above the loaded history. */
    lacksUnread: () => topics.isByTopic && progress.lacksUnread,
  };
}
