/** How long tests wait for a condition. Generous for busy machines: only a failing test waits this long. */
export const WAIT_TIMEOUT_MS = 30_000;
