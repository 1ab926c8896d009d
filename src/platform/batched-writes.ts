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
  let bufferedLength = 0;
  /** The file of the last write, and the offset at which that write ended. */
  let [lastFile, lastEnd] = [-1, -1];
  let isLastPage = false;

  /** Returns 0 on success, like the engine's own calls. */
  function flush(): number {
    if (bufferedLength === 0) return 0;
    const bytes = buffer.subarray(0, bufferedLength);
    bufferedLength = 0;
    return write(lastFile, bytes, lastEnd - bytes.length);
  }

  files.jWrite = (file, data, offset) => {
    const bytes = data.subarray(); // a view of the engine's memory as it is now
    const isHeader = bytes.length === HEADER_BYTES;
    const continuesLastWrite = file === lastFile && offset === lastEnd;
    // A page is only buffered after its header.
    const canBuffer = continuesLastWrite && (isHeader || bufferedLength > 0);
    if (!canBuffer || bufferedLength + bytes.length > MAX_BATCH_BYTES) {
      const code = flush();
      if (code !== 0) return code;
    }
    [lastFile, lastEnd] = [file, offset + bytes.length];
    if (!canBuffer) return write(file, bytes, offset);
    buffer.set(bytes, bufferedLength);
    bufferedLength += bytes.length;
    if (isHeader)
      isLastPage = new DataView(bytes.buffer, bytes.byteOffset).getUint32(COMMIT_MARK_OFFSET) !== 0;
    const isTransactionComplete = isLastPage && !isHeader;
    return isTransactionComplete ? flush() : 0;
  };
  // All other calls need the log to be complete.
  for (const name of ['jRead', 'jTruncate', 'jSync', 'jFileSize', 'jClose'] as const) {
    const call = files[name].bind(files) as (...args: unknown[]) => number;
    files[name] = (...args: unknown[]) => flush() || call(...args);
  }
}
