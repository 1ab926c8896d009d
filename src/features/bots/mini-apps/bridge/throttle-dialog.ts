import { perAccount } from '@/core/account-store';
import { isInView } from './in-view';

const MIN_PAUSE_MS = 1000;
const MAX_PAUSE_MS = 4000;
const RESET_AFTER_MS = 10_000;

interface DialogState {
  isBusy: boolean;
  pauseMs: number;
  closedAt: number;
}
const NO_DIALOG: DialogState = { isBusy: false, pauseMs: 0, closedAt: Number.NEGATIVE_INFINITY };
/** Keyed by session id, because the bridge is recreated on every render. */
const dialogStates = perAccount(() => new Map<string, DialogState>());

/**
 * Throttles the dialogs of a page, which could otherwise open them without a pause and never let the user
 * close the mini app. The second dialog in a row waits a second, each further one longer. Requests made in
 * the meantime are refused.
 */
export async function throttleDialog<Result>(
  sessionId: string,
  refusedResult: Result,
  openDialog: () => Promise<Result>,
) {
  const lastDialog = dialogStates().get(sessionId) ?? NO_DIALOG;
  if (lastDialog.isBusy || !isInView(sessionId)) return refusedResult;
  const idleMs = performance.now() - lastDialog.closedAt;
  const longerPauseMs = Math.min(Math.max(lastDialog.pauseMs * 2, MIN_PAUSE_MS), MAX_PAUSE_MS);
  const pauseMs = idleMs > RESET_AFTER_MS ? 0 : longerPauseMs;
  const state = { ...lastDialog, isBusy: true, pauseMs };
  dialogStates().set(sessionId, state);
  try {
    if (idleMs < pauseMs) await new Promise((resolve) => setTimeout(resolve, pauseMs - idleMs));
    return isInView(sessionId) ? await openDialog() : refusedResult;
  } finally {
    state.isBusy = false;
    state.closedAt = performance.now();
  }
}
