/** Pushes being written to the local database. Each resolves when its writes are done. */
const pendingWrites = new Set<Promise<void>>();

/** Returns a function that ends the write; it may be called more than once. */
export function beginPushLocalWrite(): () => void {
  let finish = () => {};
  const write = new Promise<void>((resolve) => {
    finish = resolve;
  });
  pendingWrites.add(write);
  return () => {
    pendingWrites.delete(write);
    finish();
  };
}

/** Lets a chat opened from a notification wait until the push has been stored. */
export async function waitForPushLocalWrites(): Promise<void> {
  while (pendingWrites.size > 0) await Promise.all(pendingWrites);
}
