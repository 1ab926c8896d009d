/** A press without a click has led nowhere after this time, and what was prepared is out of date. */
export const PRESS_MAX_MS = 1000;

/** Only browsers: a phone's system would open a window of its own for the screen. */
export function drawChatAhead(_conversationId: string): void {}
