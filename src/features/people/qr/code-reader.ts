/** A code that has not been reported for this long has left the view. */
const GONE_AFTER_MS = 1500;
/** Time for a camera that was off to start reporting. */
const CAMERA_START_MS = 3000;

/**
 * Handles each code once, although the camera reports it many times a second. It is handled again only after
 * it has left the view. While one code is being handled, the others wait.
 */
export function createCodeReader(handle: (text: string) => void) {
  const known = new Map<string, { seenAt: number; retryAt: number }>();
  let current: string | null = null;

  const begin = (text: string) => {
    current = text;
    handle(text);
  };
  return {
    see(text: string) {
      const now = Date.now();
      const code = known.get(text);
      const isInView = code !== undefined && now - code.seenAt < GONE_AFTER_MS;
      if (isInView) code.seenAt = Math.max(code.seenAt, now);
      if (current === null && !(isInView && now < code.retryAt)) begin(text);
    },
    /** Handles a code that the user selected, even repeatedly. */
    take: begin,
    /** Finishes the current code. After `retryAfterMs` it is handled again if it is still in view. */
    release(retryAfterMs = Number.POSITIVE_INFINITY) {
      const now = Date.now();
      if (current !== null)
        known.set(current, { seenAt: now + CAMERA_START_MS, retryAt: now + retryAfterMs });
      current = null;
    },
  };
}

export type CodeReader = ReturnType<typeof createCodeReader>;
