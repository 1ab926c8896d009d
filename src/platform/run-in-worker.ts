/**
 * Runs a script in a worker, for checks that only workers can make, and returns the message it responds with.
 * Returns null if it fails or exceeds `limitMs`.
 */
export function runInWorker<Answer>(script: string, limitMs: number): Promise<Answer | null> {
  return new Promise((resolve) => {
    let address: string | null = null;
    let worker: Worker | null = null;
    const end = (answer: Answer | null) => {
      clearTimeout(timer);
      worker?.terminate();
      if (address) URL.revokeObjectURL(address);
      resolve(answer);
    };
    const timer = setTimeout(() => end(null), limitMs);
    try {
      address = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }));
      worker = new Worker(address);
      worker.onmessage = ({ data }: MessageEvent<Answer | null>) => end(data);
      worker.onerror = () => end(null);
      worker.postMessage(null);
    } catch {
      end(null);
    }
  });
}
