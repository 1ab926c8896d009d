type MakeRoom = (error: unknown) => Promise<boolean>;

let make: MakeRoom = async () => false;
let making: Promise<boolean> | null = null;

/** `maker` deletes what a full device can do without, and answers whether another try is worth it. */
export function setRoomMaker(maker: MakeRoom) {
  make = maker;
}

/** Many writes fail together on a full device: room is made once for all of them. */
function makeRoom(error: unknown): Promise<boolean> {
  making ??= make(error)
    .catch(() => false)
    .finally(() => {
      making = null;
    });
  return making;
}

/** For writes that must not be lost: makes room when one fails, and tries again. */
export async function withRoom(write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (!(await makeRoom(error))) throw error;
    await write();
  }
}
