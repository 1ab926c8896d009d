type MakeRoom = (error: unknown) => Promise<boolean>;

let make: MakeRoom = async () => false;
let making: Promise<boolean> | null = null;

/** Whoever can make room on a full device sets itself here. It answers whether another try is worth it. */
export function setRoomMaker(maker: MakeRoom) {
  make = maker;
}

/** Many fail together on a full device: room is made once for all of them. */
function makeRoom(error: unknown): Promise<boolean> {
  making ??= make(error)
    .catch(() => false)
    .finally(() => {
      making = null;
    });
  return making;
}

/** For what the device must keep. */
export async function withRoom(write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (!(await makeRoom(error))) throw error;
    await write();
  }
}
