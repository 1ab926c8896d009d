import { forwardAttachment } from '@/api/attachments-api';
import { AccountChangedError, createAccountWait } from '@/core/current-account';
import {
  encodeAttachmentMessage,
  type MessageAttachment,
  type OutgoingAttachment,
} from '@/model/contents/attachments';
import { encodePollMessage, parsePollMessage } from '@/model/contents/poll';
import type { ForwardItem } from '@/model/forward-item';
import type { ConversationContext } from '@/model/types/timeline';
import { randomUuid } from '@/platform/random';
import { useMessageStore } from './message-store';
import { withUnsavedWarning } from './unsaved-work';

/** A message for several chats: a forwarded one, or a new one with files from this device. */
export interface MessageForChats extends ForwardItem {
  /** Called for each chat when it is the message's turn. */
  files?: () => Promise<OutgoingAttachment[]>;
}

/** By chat and position in the list: the ID of each message that was started, and whether the chat has it. */
export type SentToChats = Map<string, { clientMessageId: string; isSent: boolean }>;

export interface ChatFailure {
  conversationId: string;
  error: unknown;
}

/**
 * Sends to all chats at the same time, one message after the other in each. Resolves when all have finished,
 * with the chats that did not get everything. Calling it again with the same `sent` continues where each of
 * them stopped.
 */
export async function sendToChats(
  chats: readonly ConversationContext[],
  messages: readonly MessageForChats[],
  sent: SentToChats,
): Promise<ChatFailure[]> {
  const sends = chats.map(async (chat) => {
    try {
      await sendAll(chat, messages, sent);
      return [];
    } catch (error) {
      return [{ conversationId: chat.conversationId, error }];
    }
  });
  // Messages whose turn has not come are not stored anywhere.
  const failures = await withUnsavedWarning(Promise.all(sends));
  return failures.flat();
}

async function sendAll(chat: ConversationContext, messages: readonly MessageForChats[], sent: SentToChats) {
  const waitForAccount = createAccountWait();
  for (const [index, message] of messages.entries()) {
    const key = `${chat.conversationId}:${index}`;
    // A retry reuses the ID: a message that arrived although its first attempt failed is not sent twice.
    const { clientMessageId, isSent } = sent.get(key) ?? { clientMessageId: randomUuid(), isSent: false };
    if (isSent) continue;
    sent.set(key, { clientMessageId, isSent: false });
    const { senderId = null } = message;
    const files = await message.files?.();
    const text = await prepareTextForChat(chat.conversationId, message);
    if (!text && !files?.length) continue;
    const options = { clientMessageId, resolvesOnceStored: true };
    if (!(await waitForAccount())) throw new AccountChangedError();
    await useMessageStore.getState().sendMessage(chat, text, null, senderId, files, options);
    sent.set(key, { clientMessageId, isSent: true });
  }
}

/**
 * Returns a message's text with its files copied: files belong to a chat, so the server copies each for the
 * new one.
 */
export async function prepareTextForChat(
  conversationId: string,
  { text, attachments }: ForwardItem,
): Promise<string> {
  const copy = async (file: MessageAttachment) => {
    const { attachmentId } = await forwardAttachment(file.attachmentId, conversationId);
    return { ...file, attachmentId };
  };
  if (attachments) return encodeAttachmentMessage(text, await Promise.all(attachments.map(copy)));
  const poll = parsePollMessage(text);
  if (!poll) return text;
  const options = poll.options.map(async (option) =>
    option.image ? { ...option, image: await copy(option.image) } : option,
  );
  return encodePollMessage({ ...poll, options: await Promise.all(options) });
}
