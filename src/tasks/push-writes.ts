/** Pushes that are being written to the local database; each resolves when its writes are done. */
const openWrites = new Set<Promise<void>>();

/** Returns the release, which may be called more than once. */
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

/** A chat opened from a notification waits here for what the push brings. */
export async function waitForPushLocalWrites(): Promise<void> {
  while (openWrites.size > 0) await Promise.all(openWrites);
}
