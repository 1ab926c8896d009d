/** A device's clock may be wrong by as much without a call ringing too short. */
const CLOCK_ALLOWANCE_MS = 10_000;
const SHORTEST_MS = 1000;
const WITHOUT_TIMES_MS = 30_000;

/**
 * How long a call rings here if the server stays silent: until its deadline and the slack, but whatever the device's
 * clock says, about as long as the whole window.
 */
export function ringDeadlineMs(deadlineAt: number, windowMs: number, slackMs: number): number {
  const remaining = deadlineAt - Date.now() + slackMs;
  if (!Number.isFinite(remaining)) return WITHOUT_TIMES_MS;
  if (!Number.isFinite(windowMs) || windowMs <= 0) return Math.max(SHORTEST_MS, remaining);
  const shortest = Math.max(SHORTEST_MS, windowMs - CLOCK_ALLOWANCE_MS + slackMs);
  return Math.min(windowMs + slackMs, Math.max(shortest, remaining));
}
