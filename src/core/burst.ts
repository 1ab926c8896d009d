import { perAccount } from './account-store';

/** A burst is over when nothing has come for so long. */
const QUIET_MS = 1000;
/** So long at most does anybody wait for its end. */
const LONGEST_MS = 5000;

/**
 * For a request that many events ask for, each of which makes the one before it needless. The first event of a burst is
 * followed at once, or after `firstAfterMs`, and all others together when it is over.
 */
export function oncePerBurst(request: () => unknown, firstAfterMs = 0): () => void {
  const accountBurst = perAccount(
    () => ({
      /** Runs while the burst does. */
      timer: undefined as ReturnType<typeof setTimeout> | undefined,
      /** When the next request leaves at the latest; null while nobody has asked for one. */
      dueAt: null as number | null,
    }),
    ({ timer }) => clearTimeout(timer),
  );
  return () => {
    const burst = accountBurst();
    const pause = (ms: number) => {
      clearTimeout(burst.timer);
      burst.timer = setTimeout(goOn, ms);
    };
    const goOn = () => {
      burst.timer = undefined;
      if (burst.dueAt === null) return;
      burst.dueAt = null;
      pause(QUIET_MS);
      request();
    };
    const isFirst = burst.timer === undefined;
    burst.dueAt ??= Date.now() + (isFirst ? firstAfterMs : LONGEST_MS);
    const left = burst.dueAt - Date.now();
    if (left <= 0) goOn();
    else pause(Math.min(QUIET_MS, left));
  };
}
