/** On a busy machine a second is soon over. Only a test that fails waits longer for it. */
export const PATIENCE_MS = 30_000;
