import { perAccount } from '@/core/account-store';
import { isInView } from './in-view';

const ANSWER_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 4000;
const ROW_ENDS_MS = 10_000;

interface Asking {
  isBusy: boolean;
  pause: number;
  answeredAt: number;
}
const NEVER: Asking = { isBusy: false, pause: 0, answeredAt: Number.NEGATIVE_INFINITY };
/** Keyed by session id, because the bridge is recreated on every render. */
const askings = perAccount(() => new Map<string, Asking>());

/**
 * Throttles dialogs, because a page that asked again immediately could never be closed. The next dialog waits
 * a second, and each further one in a row longer. Requests made meanwhile are refused.
 */
export async function throttleDialog<Answer>(sessionId: string, refused: Answer, ask: () => Promise<Answer>) {
  const last = askings().get(sessionId) ?? NEVER;
  if (last.isBusy || !isInView(sessionId)) return refused;
  const peace = performance.now() - last.answeredAt;
  const pause = peace > ROW_ENDS_MS ? 0 : Math.min(last.pause * 2 || ANSWER_PAUSE_MS, LONGEST_PAUSE_MS);
  const asking = { ...last, isBusy: true, pause };
  askings().set(sessionId, asking);
  try {
    if (peace < pause) await new Promise((resolve) => setTimeout(resolve, pause - peace));
    return isInView(sessionId) ? await ask() : refused;
  } finally {
    asking.isBusy = false;
    asking.answeredAt = performance.now();
  }
}
