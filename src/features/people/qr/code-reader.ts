/** A code that has not been reported for this long has left the view. */
const OUT_OF_VIEW_MS = 1500;
/** Time for a camera that was off to start reporting. */
const CAMERA_START_MS = 3000;

/**
 * Handles each code once, although the camera reports it many times a second. It is handled again only after
 * it has left the view. While one code is being handled, the others wait.
 */
export function createCodeReader(handle: (text: string) => void) {
  const seenCodes = new Map<string, { seenAt: number; retryAt: number }>();
  let current: string | null = null;

  const startHandling = (text: string) => {
    current = text;
    handle(text);
  };
  return {
    onScan(text: string) {
      const now = Date.now();
      const code = seenCodes.get(text);
      const isInView = code !== undefined && now - code.seenAt < OUT_OF_VIEW_MS;
      if (isInView) code.seenAt = Math.max(code.seenAt, now);
      if (current === null && !(isInView && now < code.retryAt)) startHandling(text);
    },
    /** Handles a code that the user selected, even repeatedly. */
    handleSelected: startHandling,
    /** Finishes the current code. After `retryAfterMs` it is handled again if it is still in view. */
    release(retryAfterMs = Number.POSITIVE_INFINITY) {
      const now = Date.now();
      if (current !== null)
        seenCodes.set(current, { seenAt: now + CAMERA_START_MS, retryAt: now + retryAfterMs });
      current = null;
    },
  };
}

export type CodeReader = ReturnType<typeof createCodeReader>;
