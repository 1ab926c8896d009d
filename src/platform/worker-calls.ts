import { onPageKept } from './kept-page';
import { onScriptFailure } from './old-page';

/** Workers answer each question under its number. */
export interface WorkerAnswer {
  id: number;
  /** The question is still being worked on; further answers follow. */
  progress?: number;
  error?: { name: string; message: string };
}

interface CallOptions {
  /** What is not copied and therefore lost to the page. */
  given?: Transferable[];
  onProgress?(progress: number): void;
}

interface Caller<Answer> extends CallOptions {
  asked: object;
  resolve(answer: Answer): void;
  reject(error: Error): void;
}

/**
 * A service worker may end while it fetches the script of another worker, as it does when the next version takes over.
 * Chromium then forgets that worker, and no error comes. Without a sign in this time another one is started, which gets
 * twice the time.
 */
const FIRST_SIGN_MS = 10_000;
const LAST_SIGN_MS = 40_000;
const STEPS = 10;

/** Callers know a lost connection by the class `TypeError`, but errors lose their class on the way between threads. */
const rebuildError = ({ name, message }: { name: string; message: string }): Error =>
  name === 'TypeError' ? new TypeError(message) : Object.assign(new Error(message), { name });

/** Asks a worker that is started with the first question, and anew after it has broken down. */
export function createWorkerCalls<Answer extends WorkerAnswer>(start: () => Worker) {
  let worker: Worker | null = null;
  let hasBegun = false;
  let lastId = 0;
  const waiting = new Map<number, Caller<Answer>>();
  onPageKept(() => worker?.terminate()); // it stays set, so that nobody starts another one: the page is to be loaded anew

  function begin(limitMs = FIRST_SIGN_MS): Worker {
    const started = start();
    hasBegun = false;
    const startAnother = () => {
      clearInterval(limit);
      if (!navigator.serviceWorker?.controller) return; // a slow line may take its time
      if (limitMs === LAST_SIGN_MS) return void started.dispatchEvent(new Event('error'));
      started.terminate();
      worker = begin(limitMs * 2);
      for (const { asked } of waiting.values()) worker.postMessage(asked);
    };
    // In steps: when the device has slept, only one ends at once, and answers that wait arrive during the others.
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
      if (!hasBegun) onScriptFailure(false); // each question tries again, also for a picture that comes
      started.terminate(); // what it holds is free for the next one
      worker = null;
      for (const { reject } of waiting.values()) reject(new Error('the worker has broken down'));
      waiting.clear();
    };
    started.postMessage({ id: 0 }); // asks nothing: each answers at once, if only with an error
    return started;
  }

  return (question: object, { given = [], onProgress }: CallOptions = {}): Promise<Answer> => {
    worker ??= begin();
    const id = ++lastId;
    const asked = { ...question, id };
    const answer = new Promise<Answer>((resolve, reject) =>
      waiting.set(id, { asked, resolve, reject, onProgress }),
    );
    worker.postMessage(asked, hasBegun ? given : []); // another worker may have to be asked the same
    return answer;
  };
}

/** Bytes that can be given away: those that do not fill their memory would take the rest along. */
export const ownBytes = (bytes: Uint8Array): Uint8Array =>
  bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
