/** Generous, because a second passes quickly on a busy machine. Only a failing test waits this long. */
export const PATIENCE_MS = 30_000;
