import { perAccount } from '@/core/account-store';
import { makeRoomInMemory } from '@/messaging/attachments/eviction';
import { StreamHttpError } from '@/messaging/attachments/storage-requests';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { ApiError, isRetriableRequestFailure, TimeoutError } from '@/session/api-client';
import { isDeviceFull } from '@/storage/db-errors';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { useConnectionStore } from '../connection-store';
import { toast } from '../toast';
import { renewTransfer, transferOf, updateTransfer } from './state';

const log = createDevLogger('transfers');

const FIRST_RETRY_MS = 3000;
const LAST_RETRY_MS = 30_000;
const PROGRESS_MS = 250;
/** Together a little more than a minute. A server that is not back by then may still have its other way open. */
const WAITS_FOR_STREAMS = 5;

export class CancelledError extends Error {
  override name = 'CancelledError';
  constructor() {
    super('transfer cancelled');
  }
}

/** One pass of an upload or download. */
export interface Run {
  readonly id: string;
  /** Ends the requests of a run that is not wanted any more. */
  readonly signal: AbortSignal;
  /** Throws `CancelledError` then. */
  check(): void;
}

type Work = (run: Run) => Promise<void>;

interface Running {
  stop: AbortController;
  /** Somebody wants the transfer again before this run has ended. */
  next: Work | null;
  /** What had to wait for the end of this run. */
  after?(): void;
}

/** Runs end with their account, and so do waits and tries. */
const accountEngine = perAccount(
  () => ({
    running: new Map<string, Running>(),
    /** Put off until the network, or just some time, may help. */
    deferred: new Map<string, Work>(),
    /** How far each stream had come when it was last tried. */
    reached: new Map<string, number>(),
    attempts: 0,
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ running, timer }) => {
    clearTimeout(timer);
    for (const { stop } of running.values()) stop.abort();
  },
);

// Errors

/** Whether the same request may succeed later. */
export function isDeferrableTransferError(error: unknown): boolean {
  if (!useConnectionStore.getState().isOnline || error instanceof TimeoutError) return true;
  if (error instanceof ApiError) return isRetriableRequestFailure(error);
  if (hadNoAnswer(error)) return true;
  const [, status] = /failed: (\d{3})/.exec(messageOf(error)) ?? [];
  return status !== undefined && isPassing(Number(status));
}

const messageOf = (error: unknown) => String((error as Error)?.message);

/** Or not all of it: each browser has its own words. */
const hadNoAnswer = (error: unknown) =>
  /fetch|network|load failed|input stream|terminated/i.test(messageOf(error));

const isPassing = (status: number) => status >= 500 || status === 408 || status === 429;

// Runs

/** Never two of one transfer, also not in two tabs. Never rejects: every outcome lands in the record. */
export async function startRun(id: string, work: Work, failure: string): Promise<void> {
  const engine = accountEngine();
  const current = engine.running.get(id);
  if (current) {
    if (current.stop.signal.aborted) current.next = work;
    return;
  }
  engine.deferred.delete(id);
  const stop = new AbortController();
  const running: Running = { stop, next: null };
  engine.running.set(id, running);
  const check = () => {
    if (stop.signal.aborted) throw new CancelledError();
  };
  let hasTurn = false;
  const inTurn = withCrossTabLock(`transfer-${id}`, async () => {
    hasTurn = true;
    await renewTransfer(id);
    check();
    if (transferOf(id)?.status === 'in_progress') await work({ id, signal: stop.signal, check });
  });
  // Another tab may be at it for long: nobody who stops it here waits for that.
  const stopped = new Promise<never>((_, reject) => {
    stop.signal.addEventListener('abort', () => hasTurn || reject(new CancelledError()));
  });
  try {
    await Promise.race([inTurn, stopped]);
    engine.attempts = 0;
    engine.reached.delete(id);
  } catch (error) {
    if (!stop.signal.aborted) settleFailure(id, work, error, failure);
  } finally {
    engine.running.delete(id);
    running.after?.();
  }
  if (running.next && transferOf(id)?.status === 'in_progress') await startRun(id, running.next, failure);
}

function settleFailure(id: string, work: Work, error: unknown, failure: string) {
  if (isDeferrableTransferError(error)) {
    log('put off', { id, error: String(error) });
    accountEngine().deferred.set(id, work);
    scheduleTransferRetry();
    return;
  }
  log('failed', { id, error: String(error) });
  if (isDeviceFull(error)) toast('На устройстве закончилось место');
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

/** At once, unless the transfer is being worked on. */
export function afterRun(id: string, task: () => void) {
  const running = accountEngine().running.get(id);
  if (running) running.after = task;
  else task();
}

/** One wait for all: 3, 6, 12, 24 and then 30 seconds. */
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

/** At most `limit` tasks at a time, in the order of the items. After a failure none is begun any more. */
export async function runWithConcurrency<T>(items: T[], limit: number, task: (item: T) => Promise<void>) {
  const waiting = items.values();
  let failure: { error: unknown } | null = null;
  const work = async () => {
    for (const item of waiting) {
      if (failure) return;
      await task(item).catch((error) => {
        failure = { error };
      });
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, work));
  if (failure) throw (failure as { error: unknown }).error;
}

/** Screens need no more than four reports a second. */
export function streamProgress(id: string): (bytes: number) => void {
  let reportedAt = 0;
  return (completedBytes) => {
    if (!isOver(reportedAt, PROGRESS_MS)) return;
    reportedAt = Date.now();
    updateTransfer(id, { completedBytes });
  };
}

/** Some browsers keep files in memory only. */
export async function takeRoom(bytes: number) {
  await makeRoomInMemory(bytes).catch((error) => {
    toast('Файл слишком большой для приватного окна');
    throw error;
  });
}

// Streams

/** Off for the rest of the run of the app once this server has shown that it does not serve them. */
let hasStreams = true;

export const mayStream = () => hasStreams;

export function switchStreamOff(reason: string) {
  log('streams are off', { reason });
  hasStreams = false;
}

/** Whether it has got on: such a stream is not given up, however often its line breaks. */
export function noteReached(id: string, bytes: number): boolean {
  const engine = accountEngine();
  const isFurther = bytes > (engine.reached.get(id) ?? 0);
  if (isFurther) engine.attempts = 0;
  engine.reached.set(id, bytes);
  return isFurther;
}

/** Lets a failed try of a stream pass, or throws what ends the run. */
export function onStreamError(run: Run, error: unknown) {
  run.check();
  if (!useConnectionStore.getState().isOnline) throw error;
  if (isDeviceFull(error)) throw error;
  const status = error instanceof StreamHttpError ? error.status : null;
  const mayBeBackSoon = status === 503 || hadNoAnswer(error);
  if (status === 429 || (mayBeBackSoon && accountEngine().attempts < WAITS_FOR_STREAMS)) throw error;
}
