import { useEffect, useEffectEvent, useRef } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { justSentClientIds } from '@/store/message-store';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';

export interface ArrivalHandlers {
  /** Called when the user has just sent a message on this device. */
  onSent(): void;
  /**
   * Called with messages that are new to the chat, newest first. The user's own come from another of their
   * devices.
   */
  onArrival(arrived: MessageRow[]): void;
}

/** Reports new messages at the end of the chat, but not those that load with more history. */
export function useArrivals(rows: MessageRow[], isDetached: boolean, { onSent, onArrival }: ArrivalHandlers) {
  const lastRender = useRef<{ rows: MessageRow[]; isDetached: boolean } | null>(null);
  const notifySent = useEffectEvent(onSent);
  const notifyArrival = useEffectEvent(onArrival);
  useEffect(() => {
    const previous = lastRender.current;
    lastRender.current = { rows, isDetached };
    const [newest] = rows;
    const previousNewest = previous?.rows[0];
    if (!newest) return;
    const key = stableKey(newest);
    const isJustSent = justSentClientIds.delete(key);
    if (!previousNewest || previous.rows.some((row) => stableKey(row) === key)) return;
    if (isJustSent) return notifySent();
    // More history, or the user's own message that had long been waiting: neither is new.
    if (previous.isDetached || newest.sequence === null) return;
    const lastSequence = newestSequence(previous.rows);
    if (lastSequence && BigInt(newest.sequence) <= BigInt(lastSequence)) return;
    const arrivedCount = rows.findIndex((row) => stableKey(row) === stableKey(previousNewest));
    notifyArrival(arrivedCount > 0 ? rows.slice(0, arrivedCount) : [newest]);
  }, [rows, isDetached]);
}
