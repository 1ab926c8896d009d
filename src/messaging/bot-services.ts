import { standsInFor } from '@/core/not-built';

/** What the message store asks of the bots' side. */
standsInFor('bots');

/** Lets the bots that a text names answer in the chat. */
export async function invokeMentionedSpaceBots(
  _conversationId: string,
  _messageId: string,
  _text: string,
): Promise<void> {}
