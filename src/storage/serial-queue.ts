/** Most engines take one call at a time, and no statement may slip into another caller's transaction. */

/** An operation that hangs lets the next one run after this time. */
export const DB_QUEUE_RELEASE_MS = 45_000;

let tail: Promise<unknown> = Promise.resolve();

/** Runs the operation when all earlier ones have settled. */
export function runWebDbOperation<T>(operation: () => Promise<T>): Promise<T> {
  const result = tail.then(operation);
  tail = tail.then(() => waitUntilSettledOrReleased(result));
  return result;
}

/** Like `runWebDbOperation`, but nothing else starts before it has settled. For transactions. */
export function runUninterrupted<T>(operation: () => Promise<T>): Promise<T> {
  const result = tail.then(operation);
  tail = result.catch(() => {});
  return result;
}

function waitUntilSettledOrReleased(operation: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, DB_QUEUE_RELEASE_MS);
    const onSettled = () => {
      clearTimeout(timer);
      resolve();
    };
    operation.then(onSettled, onSettled);
  });
}

/** Rejects if the operation takes longer. The operation itself continues, and its result is dropped. */
export function withTimeout<T>(operation: Promise<T>, ms: number, label: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`${label} timed out after ${ms}ms`)), ms);
    operation.then(
      (result) => {
        clearTimeout(timer);
        resolve(result);
      },
      (error) => {
        clearTimeout(timer);
        reject(error);
      },
    );
  });
}
