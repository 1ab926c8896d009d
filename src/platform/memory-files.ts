/** An open file with the interface that browsers provide in workers. */
export interface SyncFile {
  read(bytes: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array, options: { at: number }): number;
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

export const isStorageFull = (written: number, requested: number): boolean =>
  written < requested || written === NO_SPACE_ERROR;

/** The most that a file may grow beyond what it needs. */
const MAX_SPARE_BYTES = 8 * 1024 * 1024;

/** Files for browsers that do not store any. They exist as long as their worker. */
export const memoryFiles = new Map<string, Blob>();

/** Opens a file, or creates it. Its changes become visible to others when it is closed. */
export async function openMemoryFile(name: string): Promise<SyncFile> {
  const content = await memoryFiles.get(name)?.arrayBuffer();
  let bytes = new Uint8Array(content ?? new ArrayBuffer());
  let size = bytes.length;
  const resize = (newSize: number) => {
    if (newSize > bytes.length) {
      const larger = new Uint8Array(Math.max(newSize, Math.min(size * 2, size + MAX_SPARE_BYTES)));
      larger.set(bytes.subarray(0, size));
      bytes = larger;
    }
    if (newSize < size) bytes.fill(0, newSize, size); // it may grow again
    size = newSize;
  };
  return {
    read(target, { at: offset }) {
      const chunk = bytes.subarray(Math.min(offset, size), Math.min(offset + target.length, size));
      target.set(chunk);
      return chunk.length;
    },
    write(source, { at: offset }) {
      if (offset + source.length > size) resize(offset + source.length);
      bytes.set(source, offset);
      return source.length;
    },
    getSize: () => size,
    truncate: resize,
    flush() {},
    close: () => void memoryFiles.set(name, new Blob([bytes.subarray(0, size)])),
  };
}
