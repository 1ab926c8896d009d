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
  resolve(answer: Answer): void;
  reject(error: Error): void;
}

/** Callers tell a lost connection by this class, which errors lose on their way between threads. */
const rebuildError = ({ name, message }: { name: string; message: string }): Error =>
  name === 'TypeError' ? new TypeError(message) : Object.assign(new Error(message), { name });

/** Asks a worker that is started with the first question, and anew after it has broken down. */
export function createWorkerCalls<Answer extends WorkerAnswer>(start: () => Worker) {
  let worker: Worker | null = null;
  let lastId = 0;
  const waiting = new Map<number, Caller<Answer>>();
  onPageKept(() => worker?.terminate()); // and nobody starts another one: the page is not to go on

  function begin(): Worker {
    const started = start();
    let hasBegun = false;
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      hasBegun = true;
      const caller = waiting.get(data.id);
      if (data.progress !== undefined) return caller?.onProgress?.(data.progress);
      waiting.delete(data.id);
      if (data.error) caller?.reject(rebuildError(data.error));
      else caller?.resolve(data);
    };
    started.onerror = () => {
      if (!hasBegun) onScriptFailure(false); // each question tries again, also for a picture that comes
      started.terminate(); // what it holds is free for the next one
      worker = null;
      for (const { reject } of waiting.values()) reject(new Error('the worker has broken down'));
      waiting.clear();
    };
    return started;
  }

  return (question: object, { given = [], onProgress }: CallOptions = {}): Promise<Answer> => {
    worker ??= begin();
    const id = ++lastId;
    const answer = new Promise<Answer>((resolve, reject) => waiting.set(id, { resolve, reject, onProgress }));
    worker.postMessage({ ...question, id }, given);
    return answer;
  };
}

/** Bytes that can be given away: those that do not fill their memory would take the rest along. */
export const ownBytes = (bytes: Uint8Array): Uint8Array =>
  bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
