import type { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';

/** Precedes each page in the engine's write-ahead log. */
const HEADER_BYTES = 24;
/** Offset in the header. Not 0 if the transaction ends with this page. */
const COMMIT_MARK_OFFSET = 4;
/** A larger transaction is written in several pieces. */
const MAX_BATCH_BYTES = 256 * 1024;

/**
 * Joins the many small writes with which the engine logs a transaction: in a private window, each of them
 * takes a millisecond. They are written together with the last one, which returns the result for all of them.
 */
export function batchWrites(files: AccessHandlePoolVFS) {
  const write = files.jWrite.bind(files);
  const buffer = new Uint8Array(MAX_BATCH_BYTES);
  let length = 0;
  /** File and end of the last write, where the log continues. */
  let [lastFile, end] = [-1, -1];
  let isLastPage = false;

  function flush(): number {
    if (length === 0) return 0;
    const bytes = buffer.subarray(0, length);
    length = 0;
    return write(lastFile, bytes, end - bytes.length);
  }

  files.jWrite = (file, data, offset) => {
    const bytes = data.subarray(); // a view of the engine's memory as it is now
    const isHeader = bytes.length === HEADER_BYTES;
    // A page is only buffered after its header.
    const canBuffer = file === lastFile && offset === end && (isHeader || length > 0);
    if (!canBuffer || length + bytes.length > MAX_BATCH_BYTES) {
      const code = flush();
      if (code !== 0) return code;
    }
    [lastFile, end] = [file, offset + bytes.length];
    if (!canBuffer) return write(file, bytes, offset);
    buffer.set(bytes, length);
    length += bytes.length;
    if (isHeader)
      isLastPage = new DataView(bytes.buffer, bytes.byteOffset).getUint32(COMMIT_MARK_OFFSET) !== 0;
    return isLastPage && !isHeader ? flush() : 0;
  };
  // All other calls need the log to be complete. They return 0 on success, like `flush`.
  for (const name of ['jRead', 'jTruncate', 'jSync', 'jFileSize', 'jClose'] as const) {
    const call = files[name].bind(files) as (...args: unknown[]) => number;
    files[name] = (...args: unknown[]) => flush() || call(...args);
  }
}
