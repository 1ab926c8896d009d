/** A code that has not been reported for this long has left the view. */
const OUT_OF_VIEW_MS = 1500;
/** Time for a camera that was off to start reporting. */
const CAMERA_START_MS = 3000;

/**
 * Handles each code once, although the camera reports it many times a second. It is handled again only after
 * it has left the view. While one code is being handled, the others wait.
 */
export function createCodeReader(handle: (text: string) => void) {
  const handledCodes = new Map<string, { seenAt: number; retryAt: number }>();
  let currentText: string | null = null;

  const startHandling = (text: string) => {
    currentText = text;
    handle(text);
  };
  return {
    onScan(text: string) {
      const now = Date.now();
      const handledCode = handledCodes.get(text);
      const isStillInView = handledCode !== undefined && now - handledCode.seenAt < OUT_OF_VIEW_MS;
      if (isStillInView) handledCode.seenAt = Math.max(handledCode.seenAt, now);
      const canHandle = !isStillInView || now >= handledCode.retryAt;
      if (currentText === null && canHandle) startHandling(text);
    },
    /** Handles a code that the user selected, even repeatedly. */
    handleSelected: startHandling,
    /** Finishes the current code. After `retryAfterMs` it is handled again if it is still in view. */
    release(retryAfterMs = Number.POSITIVE_INFINITY) {
      const now = Date.now();
      if (currentText !== null)
        handledCodes.set(currentText, { seenAt: now + CAMERA_START_MS, retryAt: now + retryAfterMs });
      currentText = null;
    },
  };
}

export type CodeReader = ReturnType<typeof createCodeReader>;
