import { useEffect, useEffectEvent, useRef } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { justWritten } from '@/store/message-store';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';

export interface Arrivals {
  /** The user has just written this on this device. */
  onWritten(): void;
  /** New to the chat, newest first; own ones come from another device of the user. */
  onArrival(arrived: MessageRow[]): void;
}

/** Reports messages that are new at the chat's end, but not those that come with more of the history. */
export function useArrivals(rows: MessageRow[], isDetached: boolean, { onWritten, onArrival }: Arrivals) {
  const shown = useRef<{ rows: MessageRow[]; isDetached: boolean } | null>(null);
  const written = useEffectEvent(onWritten);
  const arrival = useEffectEvent(onArrival);
  useEffect(() => {
    const before = shown.current;
    shown.current = { rows, isDetached };
    const [newest] = rows;
    const last = before?.rows[0];
    if (!newest) return;
    const key = stableKey(newest);
    const isJustWritten = justWritten.delete(key);
    if (!last || stableKey(last) === key || before.rows.some((row) => stableKey(row) === key)) return;
    if (isJustWritten) return written();
    // More of the history, or an own message that has long waited to be sent: neither is news.
    if (before.isDetached || newest.sequence === null) return;
    const reached = newestSequence(before.rows);
    if (reached && BigInt(newest.sequence) <= BigInt(reached)) return;
    const index = rows.findIndex((row) => stableKey(row) === stableKey(last));
    arrival(index > 0 ? rows.slice(0, index) : [newest]);
  }, [rows, isDetached]);
}
