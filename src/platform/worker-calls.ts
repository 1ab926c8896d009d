import { onEnterBackForwardCache } from './back-forward-cache';
import { reportScriptFailure } from './outdated-build';

/** Workers respond to every request with its id. */
export interface WorkerResponse {
  id: number;
  /** The request is still running, and more responses follow. */
  progress?: number;
  error?: { name: string; message: string };
}

interface CallOptions {
  /** Transferred instead of copied, so the page can no longer use it. */
  given?: Transferable[];
  onProgress?(progress: number): void;
}

interface Caller<Answer> extends CallOptions {
  asked: object;
  resolve(answer: Answer): void;
  reject(error: Error): void;
}

/**
 * A service worker may be stopped while it fetches the script of another worker, for example when the next
 * version takes over. Chromium then loses that worker without an error. If there is no response within this
 * time, another worker is started, which gets twice the time.
 */
const FIRST_SIGN_MS = 10_000;
const LAST_SIGN_MS = 40_000;
const STEPS = 10;

/**
 * Callers recognise a lost connection by the class `TypeError`, but errors lose their class between threads.
 */
const rebuildError = ({ name, message }: { name: string; message: string }): Error =>
  name === 'TypeError' ? new TypeError(message) : Object.assign(new Error(message), { name });

/** Sends requests to a worker, which is started with the first request, and again after a crash. */
export function createWorkerCalls<Answer extends WorkerResponse>(start: () => Worker) {
  let worker: Worker | null = null;
  let hasBegun = false;
  let lastId = 0;
  const waiting = new Map<number, Caller<Answer>>();
  onEnterBackForwardCache(() => worker?.terminate()); // it stays set, so that no other worker is started: the page will reload

  function begin(limitMs = FIRST_SIGN_MS): Worker {
    const started = start();
    hasBegun = false;
    const startAnother = () => {
      clearInterval(limit);
      if (!navigator.serviceWorker?.controller) return; // a slow connection may take its time
      if (limitMs === LAST_SIGN_MS) return void started.dispatchEvent(new Event('error'));
      started.terminate();
      worker = begin(limitMs * 2);
      for (const { asked } of waiting.values()) worker.postMessage(asked);
    };
    // In steps: after the device has slept, only one of them ends immediately, and pending responses arrive
    // during the others.
    let steps = 0;
    const limit = setInterval(() => {
      steps += 1;
      if (steps === STEPS) startAnother();
    }, limitMs / STEPS);
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      hasBegun = true;
      clearInterval(limit);
      const caller = waiting.get(data.id);
      if (data.progress !== undefined) return caller?.onProgress?.(data.progress);
      waiting.delete(data.id);
      if (data.error) caller?.reject(rebuildError(data.error));
      else caller?.resolve(data);
    };
    started.onerror = () => {
      clearInterval(limit);
      if (!hasBegun) reportScriptFailure(false); // every request tries again, even one for an image that has just appeared
      started.terminate(); // releases what it holds for the next one
      worker = null;
      for (const { reject } of waiting.values()) reject(new Error('the worker has crashed'));
      waiting.clear();
    };
    started.postMessage({ id: 0 }); // an empty request: every worker responds immediately, if only with an error
    return started;
  }

  return (question: object, { given = [], onProgress }: CallOptions = {}): Promise<Answer> => {
    worker ??= begin();
    const id = ++lastId;
    const asked = { ...question, id };
    const answer = new Promise<Answer>((resolve, reject) =>
      waiting.set(id, { asked, resolve, reject, onProgress }),
    );
    worker.postMessage(asked, hasBegun ? given : []); // another worker may have to receive the same request
    return answer;
  };
}

/** Returns bytes that can be transferred. A part of a larger buffer would take the rest along. */
export const toTransferableBytes = (bytes: Uint8Array): Uint8Array =>
  bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
