/** An open file, as browsers give it to workers. */
export interface SyncFile {
  read(bytes: Uint8Array, at: { at: number }): number;
  write(bytes: Uint8Array, at: { at: number }): number;
  getSize(): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

/** For a private window's file Chromium answers the number of its own error, as of a lost file; this one means a full device. */
const NO_SPACE_ERROR = 2 ** 32 - 8;

export const foundNoRoom = (written: number, wanted: number): boolean =>
  written < wanted || written === NO_SPACE_ERROR;

/** A file grows by so much at most beyond what it needs. */
const MOST_SPARE_BYTES = 8 * 1024 * 1024;

/** Files of a browser that keeps none. They live as long as their worker. */
export const memoryFiles = new Map<string, Blob>();

/** Others see what was written once it is closed. */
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
