/** Only browsers: a phone's system would open a window of its own for the screen. */
export function drawChatAhead(_conversationId: string, _forMs: number): void {}
