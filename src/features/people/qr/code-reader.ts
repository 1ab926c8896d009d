/** Without a report for so long, a code has left the view. */
const GONE_AFTER_MS = 1500;
/** A camera that was off begins to report. */
const CAMERA_START_MS = 3000;

/**
 * The camera reports what it sees many times a second. A code is handled once, and again only after it has left the
 * view; while one is being handled the others wait.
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
    /** One that somebody has picked, however often. */
    take: begin,
    /** The current code is done with; or, with a time, to be tried again if it is still in view then. */
    release(retryAfterMs = Number.POSITIVE_INFINITY) {
      const now = Date.now();
      if (current !== null)
        known.set(current, { seenAt: now + CAMERA_START_MS, retryAt: now + retryAfterMs });
      current = null;
    },
  };
}

export type CodeReader = ReturnType<typeof createCodeReader>;
