/** A device's clock may be off by this much without cutting the ringing short. */
const CLOCK_ALLOWANCE_MS = 10_000;
const MIN_RING_MS = 1000;
const DEFAULT_RING_MS = 30_000;

/**
 * Returns how long a call rings here if the server stays silent: until its deadline plus slack. The result
 * stays close to `windowMs`, the full ringing time, even if the device's clock is wrong.
 */
export function ringDeadlineMs(deadlineAt: number, windowMs: number, slackMs: number): number {
  const remainingMs = deadlineAt - Date.now() + slackMs;
  const isDeadlineKnown = Number.isFinite(remainingMs);
  if (!isDeadlineKnown) return DEFAULT_RING_MS;
  const isWindowKnown = Number.isFinite(windowMs) && windowMs > 0;
  if (!isWindowKnown) return Math.max(MIN_RING_MS, remainingMs);
  const minRingMs = Math.max(MIN_RING_MS, windowMs - CLOCK_ALLOWANCE_MS + slackMs);
  const maxRingMs = windowMs + slackMs;
  return Math.min(maxRingMs, Math.max(minRingMs, remainingMs));
}
