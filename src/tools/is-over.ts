/**
 * For every wait, lock and cache based on this device's clock, also across restarts. A start at least
 * `limitMs` in the future counts as over: the clock was set back since, and nothing may stall until it has
 * caught up. An invalid start counts as over, too.
 */
export const isOver = (since: number, limitMs: number): boolean => !(Math.abs(Date.now() - since) < limitMs);

/** Returns how much is left of such a wait. */
export const timeLeft = (since: number, limitMs: number): number =>
  isOver(since, limitMs) ? 0 : since + limitMs - Date.now();
