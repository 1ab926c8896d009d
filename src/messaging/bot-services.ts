/** What the message store asks of the bots' side; there are no bots yet, so nothing happens. */

/** Lets the bots that a text names answer in the chat. */
export async function invokeMentionedSpaceBots(
  _conversationId: string,
  _messageId: string,
  _text: string,
): Promise<void> {}

/** The bots' reply keyboards belong to the account that signs out. */
export function clearReplyKeyboardCache(): void {}
