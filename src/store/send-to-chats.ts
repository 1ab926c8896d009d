import { forwardAttachment } from '@/api/attachments-api';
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
import { unsavedUntil } from './unsaved-work';

/** A message for several chats: one that is sent on, or a new one with files of this device. */
export interface MessageForChats extends ForwardItem {
  /** Asked for by each chat when it is the message's turn. */
  files?: () => Promise<OutgoingAttachment[]>;
}

/** By chat and place in the list: the id of each message that was begun, and whether the chat has it. */
export type SentToChats = Map<string, { clientMessageId: string; isSent: boolean }>;

export interface ChatFailure {
  conversationId: string;
  error: unknown;
}

/**
 * All chats at the same time, in each one message after the other. Answers when the last chat has ended, with those that
 * did not get everything: called again with the same `sent`, it goes on where each of them stopped.
 */
export async function sendToChats(
  chats: readonly ConversationContext[],
  messages: readonly MessageForChats[],
  sent: SentToChats,
): Promise<ChatFailure[]> {
  const all = chats.map(async (chat) => {
    try {
      await sendAll(chat, messages, sent);
      return [];
    } catch (error) {
      return [{ conversationId: chat.conversationId, error }];
    }
  });
  const failures = await unsavedUntil(Promise.all(all)); // nothing keeps those whose turn has not come
  return failures.flat();
}

async function sendAll(chat: ConversationContext, messages: readonly MessageForChats[], sent: SentToChats) {
  for (const [place, message] of messages.entries()) {
    const key = `${chat.conversationId}:${place}`;
    // Whatever of a failed try arrives all the same is known by its id.
    const { clientMessageId, isSent } = sent.get(key) ?? { clientMessageId: randomUuid(), isSent: false };
    if (isSent) continue;
    sent.set(key, { clientMessageId, isSent: false });
    const { senderId = null } = message;
    const files = await message.files?.();
    const text = await textForChat(chat.conversationId, message);
    if (!text && !files?.length) continue;
    const options = { clientMessageId, isKeptEnough: true };
    await useMessageStore.getState().sendMessage(chat, text, null, senderId, files, options);
    sent.set(key, { clientMessageId, isSent: true });
  }
}

/** Files belong to a chat: the server makes a copy of each for the new one. */
export async function textForChat(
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
