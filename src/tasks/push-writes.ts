/** Pushes being written to the local database. Each resolves when its writes are done. */
const openWrites = new Set<Promise<void>>();

/** Returns a function that ends the write; it may be called more than once. */
export function beginPushLocalWrite(): () => void {
  let finish = () => {};
  const write = new Promise<void>((resolve) => {
    finish = resolve;
  });
  openWrites.add(write);
  return () => {
    openWrites.delete(write);
    finish();
  };
}

/** Lets a chat opened from a notification wait until the push has been stored. */
export async function waitForPushLocalWrites(): Promise<void> {
  while (openWrites.size > 0) await Promise.all(openWrites);
}
