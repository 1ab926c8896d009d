import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { unreadCountOf } from '@/features/navigation/open-chat';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { isChatInView, markConversationReadProgressive, useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { ReadProgress } from './read-progress';
import { stableKey } from './stable-key';
import type { TimelineStart } from './start';
import { AT_END_PX, type ViewReport } from './timeline-list-types';
import { newestSequence } from './visible-rows';

/** Places the view scrolls to by itself count as read only after they stayed in view this long. */
const HOLD_MS = 400;

/** The server does not count its own notices either, where they are among others. */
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
 * What the reader has seen, told to the message store as far as he has seen it, and what waits below. A chat has one
 * mark for how far it was read, so all its rows count, whatever topic is open.
 * `hold` is called before every scroll that is not the reader's own.
 */
export function useReading(
  rows: MessageRow[],
  ofTopic: (rows: MessageRow[]) => MessageRow[],
  { hasMoreNewer, hasMoreOlder }: ConversationTimeline,
  start: TimelineStart,
  goToUnread: (key: string) => void,
) {
  const view = useChatView();
  const isNoticesChat = useChatState(({ detail }) => detail?.type === 'system');
  const [progress] = useState(
    () =>
      new ReadProgress(start.readTo, start.unreadCount, (unreadBelow) =>
        view.store.setState({ unreadBelow }),
      ),
  );
  const heldUntil = useRef(0);
  const seen = useRef<ReturnType<typeof seenIn>>(null);
  const hasSeenEnd = useRef(false);
  /** Messages have come of which the view has not told yet. */
  const hasNews = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  /** Before the view tells what it shows of them. */
  useLayoutEffect(() => {
    const counted = countedIn(rows, isNoticesChat);
    if (progress.load(counted, { toStart: !hasMoreOlder, toEnd: !hasMoreNewer })) {
      progress.loseTouch();
      hasNews.current = true;
    }
  }, [progress, rows, hasMoreNewer, hasMoreOlder, isNoticesChat]);

  const apply = useEffectEvent(() => {
    clearTimeout(timer.current);
    const rest = heldUntil.current - Date.now();
    if (rest > 0) {
      timer.current = setTimeout(apply, rest);
      return;
    }
    if (!seen.current || !isChatInView(view.chatId)) return;
    const { from, to } = seen.current;
    const hasSeenNew = progress.see(from, to);
    // The chat list may still count something that was read long ago: the first look at the chat's end corrects it.
    const isFirstLook =
      !hasSeenEnd.current && progress.count === 0 && view.store.getState().atLiveEnd === true;
    hasSeenEnd.current ||= isFirstLook;
    if (!hasSeenNew && !isFirstLook) return;
    const arrived = useMessageStore.getState().byConversation[view.chatId]?.pendingNewerCount ?? 0;
    markConversationReadProgressive(view.chatId, to, progress.count + (hasMoreNewer ? arrived : 0));
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  const hold = () => {
    heldUntil.current = Date.now() + HOLD_MS;
    progress.loseTouch();
  };

  /**
   * New messages out of view begin under a rule. Those that the list has carried past the reader, as it follows its end,
   * come back to him, the first one on top.
   */
  const showNews = ({ from, to }: { from: string; to: string }, { toEnd }: ViewReport) => {
    const first = ofTopic(rows).find((row) => row.sequence === progress.first);
    if (!first?.sequence) return;
    const isPast = BigInt(first.sequence) < BigInt(from);
    if (!isPast && BigInt(first.sequence) <= BigInt(to)) return;
    view.store.setState(({ unreadAnchorKey }) => ({ unreadAnchorKey: unreadAnchorKey ?? first.key }));
    if (!isPast || toEnd > AT_END_PX) return;
    hold();
    goToUnread(stableKey(first));
  };

  const noticeView = (report: ViewReport) => {
    seen.current = seenIn(report);
    if (hasNews.current && seen.current) showNews(seen.current, report);
    hasNews.current = false;
    apply();
  };

  /** Nothing waits below any more. */
  const countAsSeen = () => {
    const newest = newestSequence(ofTopic(rows));
    if (newest) progress.finish(newest);
  };

  const readToEnd = () => {
    const loaded = useMessageStore.getState().byConversation[view.chatId];
    const newest = loaded && !loaded.hasMoreNewer && newestSequence(ofTopic(loaded.rows));
    if (!newest) return;
    hasSeenEnd.current = true;
    // The end may have come a moment ago, and is not drawn yet.
    progress.load(countedIn(loaded.rows, isNoticesChat), { toStart: !loaded.hasMoreOlder, toEnd: true });
    progress.finish(newest);
    markConversationReadProgressive(view.chatId, newest, progress.count);
  };

  // After a start the server tells of every chat.
  const readElsewhere = useMessageStore(({ readElsewhere }) =>
    readElsewhere?.conversationId === view.chatId ? readElsewhere : null,
  );
  useEffect(() => {
    if (!readElsewhere) return;
    progress.finish(readElsewhere.sequence, unreadCountOf(readElsewhere.conversationId));
    apply(); // what he sees may join it
  }, [readElsewhere, progress]);

  return { hold, noticeView, readAgain: apply, countAsSeen, readToEnd };
}
