/**
 * Runs a script in a worker, for checks that only workers can make, and returns the message it responds with.
 * Returns null if it fails or exceeds `limitMs`.
 */
export function runInWorker<Result>(script: string, limitMs: number): Promise<Result | null> {
  return new Promise((resolve) => {
    let url: string | null = null;
    let worker: Worker | null = null;
    const finish = (result: Result | null) => {
      clearTimeout(timer);
      worker?.terminate();
      if (url) URL.revokeObjectURL(url);
      resolve(result);
    };
    const timer = setTimeout(() => finish(null), limitMs);
    try {
      url = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }));
      worker = new Worker(url);
      worker.onmessage = ({ data }: MessageEvent<Result | null>) => finish(data);
      worker.onerror = () => finish(null);
      worker.postMessage(null);
    } catch {
      finish(null);
    }
  });
}
