import type { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';

/** Precedes each page in the engine's write-ahead log. */
const HEADER_BYTES = 24;
/** Offset in the header. Not 0 if the transaction ends with this page. */
const END_MARK = 4;
/** A larger transaction is written in several pieces. */
const MOST_BYTES = 256 * 1024;

/**
 * Joins the many small writes with which the engine logs a transaction: in a private window, each of them
 * takes a millisecond. They are written together with the last one, which returns the result for all of them.
 */
export function batchWrites(files: AccessHandlePoolVFS) {
  const write = files.jWrite.bind(files);
  const joined = new Uint8Array(MOST_BYTES);
  let length = 0;
  /** File and end of the last write, where the log continues. */
  let [lastFile, end] = [-1, -1];
  let isLastPage = false;

  function writeJoined(): number {
    if (length === 0) return 0;
    const bytes = joined.subarray(0, length);
    length = 0;
    return write(lastFile, bytes, end - bytes.length);
  }

  files.jWrite = (file, given, at) => {
    const bytes = given.subarray(); // a view of the engine's memory as it is now
    const isHeader = bytes.length === HEADER_BYTES;
    const isJoined = file === lastFile && at === end && (isHeader || length > 0);
    if (!isJoined || length + bytes.length > MOST_BYTES) {
      const code = writeJoined();
      if (code !== 0) return code;
    }
    [lastFile, end] = [file, at + bytes.length];
    if (!isJoined) return write(file, bytes, at);
    joined.set(bytes, length);
    length += bytes.length;
    if (isHeader) isLastPage = new DataView(bytes.buffer, bytes.byteOffset).getUint32(END_MARK) !== 0;
    return isLastPage && !isHeader ? writeJoined() : 0;
  };
  for (const name of ['jRead', 'jTruncate', 'jSync', 'jFileSize', 'jClose'] as const) {
    const call = files[name].bind(files) as (...args: unknown[]) => number;
    files[name] = (...args: unknown[]) => writeJoined() || call(...args);
  }
}
