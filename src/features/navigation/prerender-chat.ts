/** Browsers only: a phone would open a separate window for the screen. */
export function prerenderChat(_conversationId: string, _forMs: number): void {}
