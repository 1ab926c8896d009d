/** Generous, because a second passes quickly on a busy machine. Only a failing test waits this long. */
export const WAIT_TIMEOUT_MS = 30_000;
