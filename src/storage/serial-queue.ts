/**
 * Runs database operations one at a time. Most engines require it, and it keeps the statements of one caller
 * out of another's transaction.
 */

/** After this time, the next operation runs even if the current one hangs. */
export const DB_QUEUE_RELEASE_MS = 45_000;

let tail: Promise<unknown> = Promise.resolve();

/** Runs the operation after all earlier ones. */
export function runWebDbOperation<T>(operation: () => Promise<T>): Promise<T> {
  const result = tail.then(operation);
  tail = tail.then(() => waitUntilSettledOrReleased(result));
  return result;
}

/** For transactions: however long the operation takes, no other one starts before it has settled. */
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
