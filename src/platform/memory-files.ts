/** An open file with the interface that browsers provide in workers. */
export interface SyncFile {
  read(bytes: Uint8Array, at: { at: number }): number;
  write(bytes: Uint8Array, at: { at: number }): number;
  getSize(): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

/**
 * In private windows, Chromium's writes may return an error code instead of a byte count, also for a lost
 * file. This one means that the device is full.
 */
const NO_SPACE_ERROR = 2 ** 32 - 8;

export const isStorageFull = (written: number, wanted: number): boolean =>
  written < wanted || written === NO_SPACE_ERROR;

/** The most that a file may grow beyond what it needs. */
const MOST_SPARE_BYTES = 8 * 1024 * 1024;

/** Files for browsers that do not store any. They exist as long as their worker. */
export const memoryFiles = new Map<string, Blob>();

/** Others see what was written once the file is closed. */
export async function openMemoryFile(name: string): Promise<SyncFile> {
  const before = await memoryFiles.get(name)?.arrayBuffer();
  let bytes = new Uint8Array(before ?? new ArrayBuffer());
  let size = bytes.length;
  const resize = (to: number) => {
    if (to > bytes.length) {
      const larger = new Uint8Array(Math.max(to, Math.min(size * 2, size + MOST_SPARE_BYTES)));
      larger.set(bytes.subarray(0, size));
      bytes = larger;
    }
    if (to < size) bytes.fill(0, to, size); // it may grow again
    size = to;
  };
  return {
    read(into, { at }) {
      const piece = bytes.subarray(Math.min(at, size), Math.min(at + into.length, size));
      into.set(piece);
      return piece.length;
    },
    write(from, { at }) {
      if (at + from.length > size) resize(at + from.length);
      bytes.set(from, at);
      return from.length;
    },
    getSize: () => size,
    truncate: resize,
    flush() {},
    close: () => void memoryFiles.set(name, new Blob([bytes.subarray(0, size)])),
  };
}
