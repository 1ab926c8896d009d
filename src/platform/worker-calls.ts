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
  transfer?: Transferable[];
  onProgress?(progress: number): void;
}

interface PendingCall<Response> extends CallOptions {
  message: object;
  resolve(response: Response): void;
  reject(error: Error): void;
}

/**
 * A service worker may be stopped while it fetches the script of another worker, for example when the next
 * version takes over. Chromium then loses that worker without an error. If there is no response within this
 * time, another worker is started, which gets twice the time.
 */
const FIRST_RESPONSE_TIMEOUT_MS = 10_000;
const MAX_RESPONSE_TIMEOUT_MS = 40_000;
const TIMEOUT_STEPS = 10;

/**
 * Callers recognise a lost connection by the class `TypeError`, but errors lose their class between threads.
 */
const rebuildError = ({ name, message }: { name: string; message: string }): Error =>
  name === 'TypeError' ? new TypeError(message) : Object.assign(new Error(message), { name });

/** Sends requests to a worker, which is started with the first request, and again after a crash. */
export function createWorkerCalls<Response extends WorkerResponse>(start: () => Worker) {
  let worker: Worker | null = null;
  let hasResponded = false;
  let lastId = 0;
  const pendingCalls = new Map<number, PendingCall<Response>>();
  // `worker` stays set, so that no other one is started: the page will reload.
  onEnterBackForwardCache(() => worker?.terminate());

  function startWorker(limitMs = FIRST_RESPONSE_TIMEOUT_MS): Worker {
    const newWorker = start();
    hasResponded = false;
    /** Starts another worker, or gives up after the longest timeout. */
    const handleTimeout = () => {
      clearInterval(timeout);
      if (!navigator.serviceWorker?.controller) return; // a slow connection may take its time
      if (limitMs === MAX_RESPONSE_TIMEOUT_MS) return void newWorker.dispatchEvent(new Event('error'));
      newWorker.terminate();
      worker = startWorker(limitMs * 2);
      for (const { message } of pendingCalls.values()) worker.postMessage(message);
    };
    // Several short intervals instead of one long timeout: when the device wakes from sleep, only one of them
    // ends immediately, which leaves time for pending responses to arrive.
    let steps = 0;
    const timeout = setInterval(() => {
      steps += 1;
      if (steps === TIMEOUT_STEPS) handleTimeout();
    }, limitMs / TIMEOUT_STEPS);
    newWorker.onmessage = ({ data }: MessageEvent<Response>) => {
      hasResponded = true;
      clearInterval(timeout);
      const caller = pendingCalls.get(data.id);
      if (data.progress !== undefined) return caller?.onProgress?.(data.progress);
      pendingCalls.delete(data.id);
      if (data.error) caller?.reject(rebuildError(data.error));
      else caller?.resolve(data);
    };
    newWorker.onerror = () => {
      clearInterval(timeout);
      // With `true`, the app would ask again whether to reload after every failed request, even after one for
      // an image that has just appeared.
      if (!hasResponded) reportScriptFailure({ isNewRequest: false });
      newWorker.terminate(); // releases what it holds for the next one
      worker = null;
      for (const { reject } of pendingCalls.values()) reject(new Error('the worker has crashed'));
      pendingCalls.clear();
    };
    // An empty request: every worker responds immediately, if only with an error.
    newWorker.postMessage({ id: 0 });
    return newWorker;
  }

  return (request: object, { transfer = [], onProgress }: CallOptions = {}): Promise<Response> => {
    worker ??= startWorker();
    const id = ++lastId;
    const message = { ...request, id };
    const response = new Promise<Response>((resolve, reject) =>
      pendingCalls.set(id, { message, resolve, reject, onProgress }),
    );
    // Another worker may have to receive the same request.
    worker.postMessage(message, hasResponded ? transfer : []);
    return response;
  };
}

/** Returns bytes that can be transferred. A part of a larger buffer would take the rest along. */
export const toTransferableBytes = (bytes: Uint8Array): Uint8Array =>
  bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
