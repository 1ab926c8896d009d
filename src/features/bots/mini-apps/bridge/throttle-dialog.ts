import { perAccount } from '@/core/account-store';
import { isInView } from './in-view';

const MIN_PAUSE_MS = 1000;
const MAX_PAUSE_MS = 4000;
const RESET_AFTER_MS = 10_000;

interface DialogState {
  isBusy: boolean;
  pause: number;
  closedAt: number;
}
const NO_DIALOG: DialogState = { isBusy: false, pause: 0, closedAt: Number.NEGATIVE_INFINITY };
/** Keyed by session id, because the bridge is recreated on every render. */
const dialogStates = perAccount(() => new Map<string, DialogState>());

/**
 * Throttles the dialogs of a page, which could otherwise open them without a pause and never let the user
 * close it. The second dialog in a row waits a second, each further one longer. Requests made in the meantime
 * are refused.
 */
export async function throttleDialog<Result>(
  sessionId: string,
  refusedResult: Result,
  openDialog: () => Promise<Result>,
) {
  const last = dialogStates().get(sessionId) ?? NO_DIALOG;
  if (last.isBusy || !isInView(sessionId)) return refusedResult;
  const idleTime = performance.now() - last.closedAt;
  const pause = idleTime > RESET_AFTER_MS ? 0 : Math.min(last.pause * 2 || MIN_PAUSE_MS, MAX_PAUSE_MS);
  const state = { ...last, isBusy: true, pause };
  dialogStates().set(sessionId, state);
  try {
    if (idleTime < pause) await new Promise((resolve) => setTimeout(resolve, pause - idleTime));
    return isInView(sessionId) ? await openDialog() : refusedResult;
  } finally {
    state.isBusy = false;
    state.closedAt = performance.now();
  }
}
