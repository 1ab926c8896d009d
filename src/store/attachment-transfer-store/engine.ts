import { perAccount } from '@/core/account-store';
import { makeSpaceInMemory } from '@/messaging/attachments/eviction';
import { StreamHttpError } from '@/messaging/attachments/transfer-requests';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { ApiError, isRetriableRequestFailure, TimeoutError } from '@/session/api-client';
import { isDeviceFullError } from '@/storage/db-errors';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { useConnectionStore } from '../connection-store';
import { toast } from '../toast';
import { reloadTransfer, transferOf, updateTransfer } from './state';

const log = createDevLogger('transfers');

const FIRST_RETRY_MS = 3000;
const LAST_RETRY_MS = 30_000;
const PROGRESS_MS = 250;
/** Together a little more than a minute. If streaming is not back by then, chunks may still work. */
const MAX_STREAM_WAITS = 5;

export class CancelledError extends Error {
  override name = 'CancelledError';
  constructor() {
    super('transfer cancelled');
  }
}

/** One pass of an upload or download. */
export interface TransferRun {
  readonly id: string;
  /** Aborts the requests of a run that is no longer needed. */
  readonly signal: AbortSignal;
  /** Throws `CancelledError` once the run is aborted. */
  check(): void;
}

type Work = (run: TransferRun) => Promise<void>;

interface ActiveRun {
  stop: AbortController;
  /** Set when the transfer is requested again before this run has finished. */
  next: Work | null;
  /** Run one after another once this run has finished. */
  tasksAfter: (() => unknown)[];
}

/** Runs, timers and retries end with their account. */
const accountEngine = perAccount(
  () => ({
    running: new Map<string, ActiveRun>(),
    /** Deferred until the network is back or the retry timer fires. */
    deferred: new Map<string, Work>(),
    /** How far each stream had come at its last attempt. */
    streamOffsets: new Map<string, number>(),
    attempts: 0,
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ running, timer }) => {
    clearTimeout(timer);
    for (const { stop } of running.values()) stop.abort();
  },
);

// Errors

/** Returns whether the same request may succeed later. */
export function isDeferrableTransferError(error: unknown): boolean {
  if (!useConnectionStore.getState().isOnline || error instanceof TimeoutError) return true;
  if (error instanceof ApiError) return isRetriableRequestFailure(error);
  if (isConnectionError(error)) return true;
  const [, status] = /failed: (\d{3})/.exec(messageOf(error)) ?? [];
  return status !== undefined && isTransientStatus(Number(status));
}

const messageOf = (error: unknown) => String((error as Error)?.message);

/** No response, or an incomplete one. Every browser words this differently. */
const isConnectionError = (error: unknown) =>
  /fetch|network|load failed|input stream|terminated/i.test(messageOf(error));

const isTransientStatus = (status: number) => status >= 500 || status === 408 || status === 429;

// Runs

/** Allows one run per transfer, even across tabs. Never rejects: every outcome is stored in the record. */
export async function startRun(id: string, work: Work, failure: string): Promise<void> {
  const engine = accountEngine();
  const current = engine.running.get(id);
  if (current) {
    if (current.stop.signal.aborted) current.next = work;
    return;
  }
  engine.deferred.delete(id);
  const stop = new AbortController();
  const running: ActiveRun = { stop, next: null, tasksAfter: [] };
  engine.running.set(id, running);
  const check = () => {
    if (stop.signal.aborted) throw new CancelledError();
  };
  let hasLock = false;
  const lockedRun = withCrossTabLock(`transfer-${id}`, async () => {
    hasLock = true;
    await reloadTransfer(id);
    check();
    if (transferOf(id)?.status === 'in_progress') await work({ id, signal: stop.signal, check });
  });
  // Another tab may run it for a long time; stopping it here must not wait for that.
  const stopped = new Promise<never>((_, reject) => {
    stop.signal.addEventListener('abort', () => hasLock || reject(new CancelledError()));
  });
  try {
    await Promise.race([lockedRun, stopped]);
    engine.attempts = 0;
    engine.streamOffsets.delete(id);
  } catch (error) {
    if (!stop.signal.aborted) handleFailure(id, work, error, failure);
  } finally {
    engine.running.delete(id);
    for (const task of running.tasksAfter) await task();
  }
  if (running.next && transferOf(id)?.status === 'in_progress') await startRun(id, running.next, failure);
}

function handleFailure(id: string, work: Work, error: unknown, failure: string) {
  if (isDeferrableTransferError(error)) {
    log('transfer postponed', { id, error: String(error) });
    accountEngine().deferred.set(id, work);
    scheduleTransferRetry();
    return;
  }
  log('failed', { id, error: String(error) });
  if (isDeviceFullError(error)) toast('На устройстве закончилось место');
  const refusal = error instanceof ApiError && error.status === 403 && error.body?.message;
  updateTransfer(id, { status: 'failed', errorMessage: refusal || (error as Error)?.message || failure });
}

export function stopRun(id: string) {
  const engine = accountEngine();
  engine.deferred.delete(id);
  const running = engine.running.get(id);
  if (!running) return;
  running.next = null;
  running.stop.abort();
}

/** Runs the task immediately, or after the transfer's current run. The task must never reject. */
export function afterRun(id: string, task: () => unknown) {
  const running = accountEngine().running.get(id);
  if (running) running.tasksAfter.push(task);
  else task();
}

/** One timer for all transfers: 3, 6, 12, 24, then 30 seconds. */
export function scheduleTransferRetry() {
  const engine = accountEngine();
  if (engine.timer) return;
  const delay = Math.min(FIRST_RETRY_MS * 2 ** Math.min(engine.attempts, 4), LAST_RETRY_MS);
  engine.attempts += 1;
  engine.timer = setTimeout(() => {
    engine.timer = undefined;
    resumeDeferredTransfers();
  }, delay);
}

export function resumeDeferredTransfers() {
  for (const [id, work] of [...accountEngine().deferred]) {
    if (transferOf(id)?.status !== 'in_progress') accountEngine().deferred.delete(id);
    else void startRun(id, work, 'transfer failed');
  }
}

useConnectionStore.subscribe(({ isOnline }) => {
  if (!isOnline) return;
  const engine = accountEngine();
  clearTimeout(engine.timer);
  engine.timer = undefined;
  engine.attempts = 0;
  resumeDeferredTransfers();
});

/** Runs at most `limit` tasks at a time, in the order of the items. Starts no more after a failure. */
export async function runWithConcurrency<T>(items: T[], limit: number, task: (item: T) => Promise<void>) {
  const remaining = items.values();
  let failure: { error: unknown } | null = null;
  const work = async () => {
    for (const item of remaining) {
      if (failure) return;
      await task(item).catch((error) => {
        failure = { error };
      });
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, work));
  if (failure) throw (failure as { error: unknown }).error;
}

/** Limits progress updates to four a second. */
export function streamProgress(id: string): (bytes: number) => void {
  let reportedAt = 0;
  return (completedBytes) => {
    if (!isOver(reportedAt, PROGRESS_MS)) return;
    reportedAt = Date.now();
    updateTransfer(id, { completedBytes });
  };
}

/** Makes room in browsers that keep files in memory only. */
export async function ensureMemorySpace(bytes: number) {
  await makeSpaceInMemory(bytes).catch((error) => {
    toast('Файл слишком большой для приватного окна');
    throw error;
  });
}

// Streams

/** Off until the app restarts, once this server has shown that it does not support streams. */
let hasStreams = true;

export const isStreamingEnabled = () => hasStreams;

export function switchStreamOff(reason: string) {
  log('streams turned off', { reason });
  hasStreams = false;
}

/** Returns whether the stream made progress. If it did, it is retried however often it disconnects. */
export function recordStreamProgress(id: string, bytes: number): boolean {
  const engine = accountEngine();
  const hasProgressed = bytes > (engine.streamOffsets.get(id) ?? 0);
  if (hasProgressed) engine.attempts = 0;
  engine.streamOffsets.set(id, bytes);
  return hasProgressed;
}

/** Returns if the stream may be retried, and throws what ends the run. */
export function onStreamError(run: TransferRun, error: unknown) {
  run.check();
  if (!useConnectionStore.getState().isOnline) throw error;
  if (isDeviceFullError(error)) throw error;
  const status = error instanceof StreamHttpError ? error.status : null;
  const isTemporary = status === 503 || isConnectionError(error);
  if (status === 429 || (isTemporary && accountEngine().attempts < MAX_STREAM_WAITS)) throw error;
}
