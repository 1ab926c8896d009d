import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { onAppStateChange, onWindowFocus } from '@/platform/app-state';
import {
  isAppInFront,
  isOwnReadEcho,
  markConversationReadLocalFirst,
  markConversationReadProgressive,
  useMessageStore,
} from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { ReadProgress } from './read-progress';
import type { ViewReport } from './timeline-list-types';
import { newestSequence } from './visible-rows';

/** Places the view scrolls to by itself count as read only after they stayed in view this long. */
const HOLD_MS = 400;

/** The newest message of which at least half is in view. */
function newestSeen({ visible, height }: ViewReport): string | null {
  const seen = visible.findLast(({ entry, top, bottom }) => {
    const inView = Math.min(bottom, height) - Math.max(top, 0);
    return entry.row.sequence !== null && inView >= Math.min(bottom - top, height) / 2;
  });
  return seen?.entry.row.sequence ?? null;
}

/**
 * What the reader has seen, told to the message store as far as he has seen it, and what waits below.
 * `hold` is called before every scroll that is not the reader's own.
 */
export function useReading(rows: MessageRow[], isDetached: boolean, readTo: bigint, unreadCount: number) {
  const view = useChatView();
  const isNoticesChat = useChatState(({ detail }) => detail?.type === 'system');
  const [progress] = useState(() => new ReadProgress(readTo, unreadCount));
  const heldUntil = useRef(0);
  const seen = useRef<string | null>(null);
  const hasSeenEnd = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const show = () => view.store.setState({ unreadBelow: progress.count });

  useEffect(() => {
    // The server does not count its own notices either.
    progress.load(isNoticesChat ? rows : rows.filter((row) => !row.systemNoticeType), !isDetached);
    view.store.setState({ unreadBelow: progress.count });
  }, [progress, rows, isDetached, isNoticesChat, view]);

  const apply = useEffectEvent(() => {
    clearTimeout(timer.current);
    const rest = heldUntil.current - Date.now();
    if (rest > 0) {
      timer.current = setTimeout(apply, rest);
      return;
    }
    const { activeConversationId, byConversation } = useMessageStore.getState();
    if (!seen.current || !isAppInFront() || activeConversationId !== view.chatId) return;
    // The device may not know yet that something at the chat's end is unread: the first look there is always told.
    const isFirstLook = !hasSeenEnd.current && view.store.getState().atLiveEnd === true;
    hasSeenEnd.current ||= isFirstLook;
    if (!progress.see(seen.current) && !isFirstLook) return;
    show();
    // The store itself marks what arrives while the reader is at the end.
    if (!isFirstLook && isOwnReadEcho(view.chatId, seen.current)) return;
    const arrived = byConversation[view.chatId]?.pendingNewerCount ?? 0;
    markConversationReadProgressive(view.chatId, seen.current, progress.count + (isDetached ? arrived : 0));
  });
  useEffect(() => {
    // What stood in view while the window was behind others is seen when it comes back.
    const stops = [onWindowFocus(apply), onAppStateChange(apply)];
    return () => {
      for (const stop of stops) stop();
      clearTimeout(timer.current);
    };
  }, []);

  const noticeView = (report: ViewReport) => {
    seen.current = newestSeen(report);
    apply();
  };

  const hold = () => {
    heldUntil.current = Date.now() + HOLD_MS;
  };

  /** Nothing waits below any more. */
  const countAsSeen = () => {
    const newest = newestSequence(rows);
    if (newest) progress.see(newest);
    show();
  };

  const readToEnd = () => {
    const loaded = useMessageStore.getState().byConversation[view.chatId];
    const newest = loaded && !loaded.hasMoreNewer && newestSequence(loaded.rows);
    if (!newest) return;
    hasSeenEnd.current = true;
    progress.see(newest);
    show();
    markConversationReadLocalFirst(view.chatId, newest);
  };

  /** The chat is in front again, though perhaps of a window that nobody looks at. */
  const readAgain = () => {
    if (view.store.getState().atLiveEnd && isAppInFront()) readToEnd();
    else apply();
  };

  const readElsewhere = useMessageStore((state) => state.readElsewhere);
  useEffect(() => {
    if (readElsewhere?.conversationId !== view.chatId) return;
    progress.see(readElsewhere.sequence);
    view.store.setState({ unreadBelow: progress.count });
  }, [readElsewhere, progress, view]);

  return { hold, noticeView, readAgain, countAsSeen, readToEnd };
}
