import { perAccount } from './account-store';

/** A burst is over after this long without an event. */
const QUIET_MS = 1000;
/** The longest wait for the end of a burst. */
const MAX_WAIT_MS = 5000;

/**
 * Debounces a request that many events trigger, each of which makes the previous request obsolete. The first
 * event of a burst sends it immediately, or after `firstAfterMs`; all others together send it once, when the
 * burst is over.
 */
export function debouncePerAccount(request: () => unknown, firstAfterMs = 0): () => void {
  const accountBurst = perAccount(
    () => ({
      /** Set while a burst is running. */
      timer: undefined as ReturnType<typeof setTimeout> | undefined,
      /** The latest time for the next request; null while none is pending. */
      dueAt: null as number | null,
    }),
    ({ timer }) => clearTimeout(timer),
  );
  return () => {
    const burst = accountBurst();
    const schedule = (ms: number) => {
      clearTimeout(burst.timer);
      burst.timer = setTimeout(sendOrEndBurst, ms);
    };
    /** Sends the pending request; without one, the burst is over. */
    const sendOrEndBurst = () => {
      burst.timer = undefined;
      if (burst.dueAt === null) return;
      burst.dueAt = null;
      schedule(QUIET_MS);
      request();
    };
    const isFirstOfBurst = burst.timer === undefined;
    burst.dueAt ??= Date.now() + (isFirstOfBurst ? firstAfterMs : MAX_WAIT_MS);
    const remainingMs = burst.dueAt - Date.now();
    if (remainingMs <= 0) sendOrEndBurst();
    else schedule(Math.min(QUIET_MS, remainingMs));
  };
}
