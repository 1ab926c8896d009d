type StorageCleaner = (error: unknown) => Promise<boolean>;

let cleaner: StorageCleaner = async () => false;
let cleanup: Promise<boolean> | null = null;

/**
 * `newCleaner` deletes what a full device can do without, and returns whether another attempt is worthwhile.
 */
export function setStorageCleaner(newCleaner: StorageCleaner) {
  cleaner = newCleaner;
}

/** On a full device, many writes fail at the same time. Space is freed once for all of them. */
function freeUpSpace(error: unknown): Promise<boolean> {
  cleanup ??= cleaner(error)
    .catch(() => false)
    .finally(() => {
      cleanup = null;
    });
  return cleanup;
}

/** For writes that must not be lost: if one fails, frees space and tries again. */
export async function retryAfterStorageCleanup(write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (!(await freeUpSpace(error))) throw error;
    await write();
  }
}
