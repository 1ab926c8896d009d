/**
 * A list requests more history on every movement, and again after every response. After a failure it must
 * wait: until the device is back online, or longer with each failure.
 */
import { perAccountAndMode } from '@/core/account-store';
import { useConnectionStore } from '@/store/connection-store';

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;

export type HistoryRequest = 'older' | 'newer' | 'ahead' | 'newest';

interface Pause {
  /** The message from which history was requested; another one may be tried immediately. */
  sequence: string | undefined;
  failures: number;
  isOver: boolean;
  timer?: ReturnType<typeof setTimeout>;
}

/** By kind of request and chat. */
const getPauses = perAccountAndMode(
  () => new Map<string, Pause>(),
  (pauses) => {
    for (const { timer } of pauses.values()) clearTimeout(timer);
  },
);

export function isPaused(
  request: HistoryRequest,
  conversationId: string,
  sequence: string | undefined,
): boolean {
  const pause = getPauses().get(`${request} ${conversationId}`);
  return pause !== undefined && !pause.isOver && pause.sequence === sequence;
}

/**
 * Calls `retry` when the pause ends, but not while offline: the history is requested again after
 * reconnecting.
 */
export function pauseAfterFailure(
  request: HistoryRequest,
  conversationId: string,
  sequence: string | undefined,
  retry: () => void,
): void {
  const pauses = getPauses();
  const key = `${request} ${conversationId}`;
  const previous = pauses.get(key);
  clearTimeout(previous?.timer);
  const failures = previous && previous.sequence === sequence ? previous.failures + 1 : 0;
  const pause: Pause = { sequence, failures, isOver: false };
  pauses.set(key, pause);
  if (!useConnectionStore.getState().isOnline) return;
  const end = () => {
    pause.isOver = true;
    retry();
  };
  pause.timer = setTimeout(end, Math.min(FIRST_PAUSE_MS * 2 ** failures, LONGEST_PAUSE_MS));
}

useConnectionStore.subscribe(({ isOnline }) => {
  if (!isOnline) return;
  const pauses = getPauses();
  for (const { timer } of pauses.values()) clearTimeout(timer);
  pauses.clear();
});
