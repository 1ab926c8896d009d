import { perWorld } from '@/core/account-store';
import { relistLocalConversations, touchConversations } from '@/storage/conversations';
import { isDeviceFull } from '@/storage/db-errors';
import type { ConversationTouch, LocalConversationRecord } from '@/storage/types';

/**
 * New chats and last messages that a full device cannot store. The list shows them from memory until the
 * database has them, or something newer.
 */

type Chat = LocalConversationRecord;

const worldUnkept = perWorld(() => ({
  chats: new Map<string, Chat>(),
  lastMessages: new Map<string, ConversationTouch>(),
}));

/** Resolves to false if the device was too full to write it. */
const isWritten = (write: Promise<void>) =>
  write.then(
    () => true,
    (error) => {
      if (isDeviceFull(error)) return false;
      throw error;
    },
  );

export async function listUnlessKept(chat: Chat, write: Promise<void>): Promise<void> {
  if (!(await isWritten(write))) worldUnkept().chats.set(chat.conversationId, chat);
}

/** Updates the last messages of chats. */
export async function keepLastMessages(touches: ConversationTouch[]): Promise<void> {
  const areKept = await isWritten(touchConversations(touches));
  const { chats, lastMessages } = worldUnkept();
  for (const touch of touches) {
    if (!areKept || chats.has(touch.conversationId)) lastMessages.set(touch.conversationId, touch);
  }
}

export function forgetUnkept(conversationIds: string[]): void {
  const { chats, lastMessages } = worldUnkept();
  for (const id of conversationIds) {
    chats.delete(id);
    lastMessages.delete(id);
  }
}

/** Adds the unsaved ones to what was read from the database. Without `ids`, that was the whole list. */
export function withUnkept(stored: Chat[], ids?: string[]): Chat[] {
  const { chats, lastMessages } = worldUnkept();
  if (chats.size + lastMessages.size === 0) return stored;
  for (const { conversationId, lastMessageSequence } of stored) {
    chats.delete(conversationId);
    const last = lastMessages.get(conversationId);
    if (last && BigInt(lastMessageSequence ?? 0) >= BigInt(last.sequence))
      lastMessages.delete(conversationId);
  }
  const missing = [...chats.values()].filter((chat) => !ids || ids.includes(chat.conversationId));
  const changed = [...stored, ...missing].flatMap((chat) => {
    const last = lastMessages.get(chat.conversationId);
    if (last) return { ...chat, ...lineOf(last) };
    return chats.has(chat.conversationId) ? chat : [];
  });
  return relistLocalConversations(
    stored,
    changed.map(({ conversationId }) => conversationId),
    changed,
  );
}

const lineOf = (last: ConversationTouch) => ({
  lastMessageAt: last.createdAt,
  lastMessageSequence: last.sequence,
  lastMessageSenderId: last.senderId,
  lastPreviewText: last.previewText,
  lastPreviewStatus: last.previewStatus,
  lastPreviewKind: last.previewKind ?? null,
  lastPreviewCallerId: last.previewCallerId ?? null,
  lastPreviewCallOutcome: last.previewCallOutcome ?? null,
});
