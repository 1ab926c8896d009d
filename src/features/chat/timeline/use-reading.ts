import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '@/messaging/types';
import {
  awayArrivalKeys,
  markConversationReadLocalFirst,
  markConversationReadProgressive,
  UNREAD_ANCHOR_MAX,
  useMessageStore,
} from '@/store/message-store';
import { hapticTap } from '@/ui/haptics';
import { useChatView } from '../contract';
import { stableKey } from './entries';
import { ReadProgress } from './read-progress';
import type { ViewReport } from './timeline-list-types';
import { newestSequence } from './visible-rows';

/** As near to the end as this, the reader is at the end. */
export const AT_END_PX = 120;

/** Places the view scrolls to by itself count as read only after they stayed in view this long. */
const HOLD_MS = 400;

/**
 * What the reader has seen, told to the message store as far as he has seen it, and what waits below.
 * `hold` is called before every scroll that is not the reader's own.
 */
export function useReading(rows: MessageRow[], isDetached: boolean) {
  const view = useChatView();
  const [progress] = useState(() => new ReadProgress());
  const held = useRef<{ until: number; sequence: string | null }>({ until: 0, sequence: null });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const show = () => view.store.setState({ unreadBelow: progress.count });

  const apply = useEffectEvent((sequence: string) => {
    if (!progress.see(sequence)) return;
    show();
    markConversationReadProgressive(view.chatId, sequence, progress.count);
  });

  const releaseHeld = useEffectEvent(() => {
    const { until, sequence } = held.current;
    const rest = until - Date.now();
    if (rest > 0) {
      timer.current = setTimeout(releaseHeld, rest);
      return;
    }
    held.current = { until: 0, sequence: null };
    if (sequence) apply(sequence);
  });
  const hold = () => {
    held.current.until = Date.now() + HOLD_MS;
    clearTimeout(timer.current);
    timer.current = setTimeout(releaseHeld, HOLD_MS);
  };

  /** The newest message of which at least half is in view. */
  const noticeView = (report: ViewReport) => {
    let newest: string | null = null;
    for (const { entry, top, bottom } of report.visible) {
      if (!entry.row.sequence) continue;
      const inView = Math.min(bottom, report.height) - Math.max(top, 0);
      if (inView >= Math.min(bottom - top, report.height) / 2) newest = entry.row.sequence;
    }
    if (!newest) return;
    if (held.current.until > 0) held.current.sequence = newest;
    else apply(newest);
  };

  const startAt = (firstUnread: MessageRow, unreadCount: number) => {
    if (!firstUnread.sequence) return;
    progress.start(firstUnread.sequence, Math.min(unreadCount, UNREAD_ANCHOR_MAX));
    progress.load(rows);
    view.store.setState({ unreadAnchorKey: firstUnread.key, unreadBelow: progress.count });
    hold();
  };

  const clear = () => {
    progress.clear();
    show();
  };

  const readToEnd = () => {
    clear();
    const newest = newestSequence(rows);
    if (newest && !isDetached) markConversationReadLocalFirst(view.chatId, newest);
  };

  useArrivals(rows, (arrived) => {
    const { atLiveEnd, unreadAnchorKey } = view.store.getState();
    const away = arrived.filter((row) => awayArrivalKeys.has(stableKey(row)));
    if (arrived.some((row) => row.isOwn)) {
      view.timeline?.scrollToNewest({ animated: true });
      readToEnd();
      return;
    }
    if (away.length === 0) hapticTap();
    const oldest = atLiveEnd ? away.at(-1) : arrived.at(-1);
    if (oldest && !unreadAnchorKey) view.store.setState({ unreadAnchorKey: oldest.key });
    if (atLiveEnd) return; // the list follows its end, and the store marks what is read there
    progress.arrive(arrived);
    show();
  });

  useEffect(() => {
    progress.load(rows);
  }, [progress, rows]);

  // Another device of the reader has read to the end: nothing waits below any more.
  const readElsewhere = useMessageStore((state) => state.readElsewhere);
  const noticeElsewhere = useEffectEvent(() => {
    const newest = newestSequence(rows.filter((row) => !row.isOwn));
    if (readElsewhere?.conversationId !== view.chatId || !newest) return;
    if (BigInt(readElsewhere.sequence) >= BigInt(newest)) clear();
  });
  useEffect(() => {
    if (readElsewhere) noticeElsewhere();
  }, [readElsewhere]);

  return { hold, noticeView, startAt, clear, readToEnd };
}

/** Calls back with the messages that are newer than everything shown before, newest first. */
function useArrivals(rows: MessageRow[], onArrival: (arrived: MessageRow[]) => void) {
  const last = useRef<{ key: string; sequence: string | null } | null>(null);
  const tell = useEffectEvent(onArrival);
  useEffect(() => {
    const newest = rows[0];
    if (!newest) return;
    const before = last.current;
    const now = { key: stableKey(newest), sequence: newestSequence(rows) };
    last.current = now;
    if (!before || before.key === now.key) return;
    if (!now.sequence || (before.sequence && BigInt(now.sequence) <= BigInt(before.sequence))) return;
    const index = rows.findIndex((row) => stableKey(row) === before.key);
    tell(index > 0 ? rows.slice(0, index) : [newest]);
  }, [rows]);
}
