/**
 * For every wait, lock and cache that goes by this device's own clock, also over restarts. A beginning that lies as far
 * ahead is long ago: the clock was put back since, and nothing may stand still until it has caught up. So is one that
 * cannot be read.
 */
export const isOver = (since: number, limitMs: number): boolean => !(Math.abs(Date.now() - since) < limitMs);

/** How much is left of such a wait. */
export const timeLeft = (since: number, limitMs: number): number =>
  isOver(since, limitMs) ? 0 : since + limitMs - Date.now();
