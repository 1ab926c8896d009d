const STALL_TIMEOUT_MS = 2 * 60_000;

/**
 * Runs a download, and ends it as a lost connection if it does not call `noteData` for two minutes. Otherwise, a
 * few files that never arrive would hold up all others.
 */
export async function abortIfStalled<T>(
  signal: AbortSignal | undefined,
  download: (signal: AbortSignal, noteData: () => void) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  const abort = () => controller.abort(signal?.reason);
  let isStalled = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const noteData = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      isStalled = true;
      abort();
    }, STALL_TIMEOUT_MS);
  };
  if (signal?.aborted) abort();
  signal?.addEventListener('abort', abort);
  noteData();
  try {
    return await download(controller.signal, noteData);
  } catch (error) {
    throw isStalled ? new TypeError('Network request stalled') : error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
  }
}
