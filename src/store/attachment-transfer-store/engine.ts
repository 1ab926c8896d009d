import { getRefusalText } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { makeSpaceInMemory } from '@/messaging/attachments/eviction';
import { StreamHttpError } from '@/messaging/attachments/transfer-requests';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { ApiError, isRetriableRequestFailure, TimeoutError } from '@/session/api-client';
import { onChannelEvent } from '@/session/server-events';
import { isDeviceFullError } from '@/storage/db-errors';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { useConnectionStore } from '../connection-store';
import { toast } from '../toast';
import { reloadTransfer, transferOf, updateTransfer } from './state';

const log = createDevLogger('transfers');

const FIRST_RETRY_MS = 3000;
const LAST_RETRY_MS = 30_000;
const LAST_REJECTED_RETRY_MS = 5 * 60_000;
const PROGRESS_INTERVAL_MS = 250;
/**
 * Retries while streams are unavailable, a little more than a minute in total. After that, chunks may still
 * work.
 */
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
  /** Aborted when the run is no longer needed. */
  readonly signal: AbortSignal;
  /** Throws `CancelledError`. */
  throwIfCancelled(): void;
}

type TransferTask = (run: TransferRun) => Promise<void>;

interface ActiveRun {
  abortController: AbortController;
  /** Set when the transfer is started again while this run is still stopping. */
  queuedTask: TransferTask | null;
  /** Run one after another once this run has finished. */
  followUps: (() => unknown)[];
}

/** Runs, timers and retries end with their account. */
const accountEngine = perAccount(
  () => ({
    running: new Map<string, ActiveRun>(),
    /** Deferred until the network is back or the retry timer fires. */
    deferred: new Map<string, TransferTask>(),
    /** By upload, how often the storage has rejected the file since it last made progress. */
    rejections: new Map<string, { count: number; at: number; completedBytes: number }>(),
    /** Bytes that each stream had transferred by its last attempt. */
    streamOffsets: new Map<string, number>(),
    /** Retries since a transfer last succeeded or made progress. */
    attempts: 0,
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ running, timer }) => {
    clearTimeout(timer);
    for (const { abortController } of running.values()) abortController.abort();
  },
);

// Errors

/** Returns whether the same transfer may succeed later. */
export function isDeferrableTransferError(error: unknown): boolean {
  if (!useConnectionStore.getState().isOnline || error instanceof TimeoutError) return true;
  if (error instanceof ApiError) return isRetriableRequestFailure(error);
  const [, status] = /failed: (\d{3})/.exec(messageOf(error)) ?? [];
  return status ? isTransientStatus(Number(status)) : isConnectionError(error);
}

const messageOf = (error: unknown) => String((error as Error)?.message);

/** No response, or an incomplete one. Every browser words this differently. */
const isConnectionError = (error: unknown) =>
  /fetch|network|load failed|input stream|terminated/i.test(messageOf(error));

const isTransientStatus = (status: number) => status >= 500 || status === 408 || status === 429;

// Runs

/** Allows one run per transfer, even across tabs. Never rejects: every outcome is stored in the record. */
export async function startRun(id: string, task: TransferTask, fallbackMessage: string): Promise<void> {
  const engine = accountEngine();
  const current = engine.running.get(id);
  if (current) {
    if (current.abortController.signal.aborted) current.queuedTask = task;
    return;
  }
  engine.deferred.delete(id);
  const abortController = new AbortController();
  const activeRun: ActiveRun = { abortController, queuedTask: null, followUps: [] };
  engine.running.set(id, activeRun);
  const throwIfCancelled = () => {
    if (abortController.signal.aborted) throw new CancelledError();
  };
  let hasLock = false;
  const lockedRun = withCrossTabLock(`transfer-${id}`, async () => {
    hasLock = true;
    await reloadTransfer(id);
    throwIfCancelled();
    if (transferOf(id)?.status === 'in_progress')
      await task({ id, signal: abortController.signal, throwIfCancelled });
  });
  // Another tab may run the transfer for a long time. Stopping it in this tab must not wait for that.
  const stoppedBeforeLock = new Promise<never>((_, reject) => {
    abortController.signal.addEventListener('abort', () => {
      if (!hasLock) reject(new CancelledError());
    });
  });
  try {
    await Promise.race([lockedRun, stoppedBeforeLock]);
    engine.attempts = 0;
    engine.rejections.delete(id);
    engine.streamOffsets.delete(id);
  } catch (error) {
    if (!abortController.signal.aborted) handleFailure(id, task, error, fallbackMessage);
  } finally {
    engine.running.delete(id);
    for (const followUp of activeRun.followUps) await followUp();
  }
  if (activeRun.queuedTask && transferOf(id)?.status === 'in_progress')
    await startRun(id, activeRun.queuedTask, fallbackMessage);
}

function handleFailure(id: string, task: TransferTask, error: unknown, fallbackMessage: string) {
  if (isDeferrableTransferError(error)) {
    log('transfer postponed', { id, error: String(error) });
    accountEngine().deferred.set(id, task);
    if (/PUT failed/.test(messageOf(error))) recordRejection(id);
    scheduleTransferRetry();
    return;
  }
  log('failed', { id, error: String(error) });
  if (isDeviceFullError(error)) toast('На устройстве закончилось место');
  const refusal =
    error instanceof ApiError &&
    error.status === 403 &&
    [error.body?.errorCode, error.body?.message].find(getRefusalText);
  updateTransfer(id, {
    status: 'failed',
    errorMessage: refusal || (error as Error)?.message || fallbackMessage,
  });
}

function recordRejection(id: string) {
  const { rejections } = accountEngine();
  const previous = rejections.get(id) ?? { count: 0, completedBytes: 0 };
  const completedBytes = transferOf(id)?.completedBytes ?? 0;
  const hasProgressed = completedBytes > previous.completedBytes;
  rejections.set(id, {
    count: hasProgressed ? 1 : previous.count + 1,
    at: Date.now(),
    completedBytes: Math.max(completedBytes, previous.completedBytes), // a stream has less of the file than its parts
  });
}

export function stopRun(id: string) {
  const engine = accountEngine();
  engine.deferred.delete(id);
  const running = engine.running.get(id);
  if (!running) return;
  running.queuedTask = null;
  running.abortController.abort();
}

/** Runs the task immediately, or after the transfer's current run. The task must never reject. */
export function afterRun(id: string, task: () => unknown) {
  const running = accountEngine().running.get(id);
  if (running) running.followUps.push(task);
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
    resumeDeferredTransfers(isDue);
    if (engine.deferred.size > 0) scheduleTransferRetry();
  }, delay);
}

/**
 * Returns whether the timer may resume a transfer. A file that the storage has rejected for over a minute has
 * to wait ever longer, because each retry may send all of it in vain.
 */
function isDue(id: string) {
  const { count, at } = accountEngine().rejections.get(id) ?? { count: 0, at: 0 };
  return isOver(at, Math.min(500 * 2 ** count, LAST_REJECTED_RETRY_MS));
}

export function resumeDeferredTransfers(shouldResume = (_id: string) => true) {
  for (const [id, task] of [...accountEngine().deferred]) {
    if (transferOf(id)?.status !== 'in_progress') accountEngine().deferred.delete(id);
    else if (shouldResume(id)) void startRun(id, task, 'transfer failed');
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
// Nothing else reports that the device has switched to another network.
onChannelEvent('connected', resumeDeferredTransfers);

/** Runs at most `limit` tasks at a time, in the order of the items. Starts no more after one has failed. */
export async function runWithConcurrency<T>(items: T[], limit: number, task: (item: T) => Promise<void>) {
  const remaining = items.values();
  let failure: { error: unknown } | null = null;
  const runNext = async () => {
    for (const item of remaining) {
      if (failure) return;
      await task(item).catch((error) => {
        failure = { error };
      });
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, runNext));
  if (failure) throw (failure as { error: unknown }).error;
}

/** Returns a progress listener that updates the transfer at most four times a second. */
export function streamProgress(id: string): (bytes: number) => void {
  let reportedAt = 0;
  return (completedBytes) => {
    if (!isOver(reportedAt, PROGRESS_INTERVAL_MS)) return;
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

/** False until the app restarts, once this server has shown that it does not support streams. */
let supportsStreaming = true;

export const isStreamingEnabled = () => supportsStreaming;

export function switchStreamOff(reason: string) {
  log('streams turned off', { reason });
  supportsStreaming = false;
}

/** Returns whether the stream made progress. If it did, it is retried however often it disconnects. */
export function recordStreamProgress(id: string, bytes: number): boolean {
  const engine = accountEngine();
  const hasProgressed = bytes > (engine.streamOffsets.get(id) ?? 0);
  if (hasProgressed) engine.attempts = 0;
  engine.streamOffsets.set(id, bytes);
  return hasProgressed;
}

/** Rethrows an error that ends the run, and returns if the stream may be retried immediately. */
export function onStreamError(run: TransferRun, error: unknown) {
  run.throwIfCancelled();
  if (!useConnectionStore.getState().isOnline) throw error;
  if (isDeviceFullError(error)) throw error;
  const status = error instanceof StreamHttpError ? error.status : null;
  const isRateLimited = status === 429;
  const isUnavailable = status === 503 || isConnectionError(error);
  const shouldWait = isRateLimited || (isUnavailable && accountEngine().attempts < MAX_STREAM_WAITS);
  if (shouldWait) throw error;
}
