/** A device's clock may be off by this much without cutting the ringing short. */
const CLOCK_ALLOWANCE_MS = 10_000;
const MIN_RING_MS = 1000;
const DEFAULT_RING_MS = 30_000;

/**
 * Returns how long a call rings here if the server stays silent: until its deadline plus slack. The result
 * stays close to `windowMs`, the full ringing time, even if the device's clock is wrong.
 */
export function ringDeadlineMs(deadlineAt: number, windowMs: number, slackMs: number): number {
  const remaining = deadlineAt - Date.now() + slackMs;
  if (!Number.isFinite(remaining)) return DEFAULT_RING_MS;
  if (!Number.isFinite(windowMs) || windowMs <= 0) return Math.max(MIN_RING_MS, remaining);
  const minRingMs = Math.max(MIN_RING_MS, windowMs - CLOCK_ALLOWANCE_MS + slackMs);
  return Math.min(windowMs + slackMs, Math.max(minRingMs, remaining));
}
