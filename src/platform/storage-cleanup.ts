type MakeRoom = (error: unknown) => Promise<boolean>;

let make: MakeRoom = async () => false;
let making: Promise<boolean> | null = null;

/** `maker` deletes what a full device can do without, and returns whether another attempt is worthwhile. */
export function setStorageCleaner(maker: MakeRoom) {
  make = maker;
}

/** On a full device, many writes fail at the same time. Space is freed once for all of them. */
function makeRoom(error: unknown): Promise<boolean> {
  making ??= make(error)
    .catch(() => false)
    .finally(() => {
      making = null;
    });
  return making;
}

/** For writes that must not be lost: if one fails, frees space and tries again. */
export async function retryAfterStorageCleanup(write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (!(await makeRoom(error))) throw error;
    await write();
  }
}
