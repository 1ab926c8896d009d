/** Workers answer each question under its number, with what was asked for or with the text of an error. */
export interface WorkerAnswer {
  id: number;
  error?: string;
}

/** Asks a worker that is started with the first question, and anew after it has broken down. */
export function createWorkerCalls<Answer extends WorkerAnswer>(start: () => Worker) {
  let worker: Worker | null = null;
  let lastId = 0;
  const waiting = new Map<number, { resolve(answer: Answer): void; reject(error: Error): void }>();

  function begin(): Worker {
    const started = start();
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      const caller = waiting.get(data.id);
      waiting.delete(data.id);
      if (data.error === undefined) caller?.resolve(data);
      else caller?.reject(new Error(data.error));
    };
    started.onerror = () => {
      worker = null;
      for (const { reject } of waiting.values()) reject(new Error('the worker could not be started'));
      waiting.clear();
    };
    return started;
  }

  /** What is `given` away is not copied, and lost to the page. */
  return (question: object, given: Transferable[] = []): Promise<Answer> => {
    worker ??= begin();
    const id = ++lastId;
    const answer = new Promise<Answer>((resolve, reject) => waiting.set(id, { resolve, reject }));
    worker.postMessage({ ...question, id }, given);
    return answer;
  };
}
