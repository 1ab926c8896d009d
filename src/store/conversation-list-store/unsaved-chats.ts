/**
 * New chats and last messages that a full device cannot store. The list shows them from memory until the
 * database has them, or something newer.
 */
import { perAccountAndMode } from '@/core/account-store';
import { advancePreviews, mergeIntoConversationList } from '@/storage/conversations';
import { isDeviceFullError } from '@/storage/db-errors';
import type { ConversationPreview, LocalConversationRecord } from '@/storage/types';

type Chat = LocalConversationRecord;

const getUnsaved = perAccountAndMode(() => ({
  chats: new Map<string, Chat>(),
  lastMessages: new Map<string, ConversationPreview>(),
}));

/** Resolves to false if the device was too full to write it. */
const tryWrite = (write: Promise<void>) =>
  write.then(
    () => true,
    (error) => {
      if (isDeviceFullError(error)) return false;
      throw error;
    },
  );

/** Waits for a chat to be written. If the device is too full, the list shows the chat from memory. */
export async function trackIfUnsaved(chat: Chat, write: Promise<void>): Promise<void> {
  if (!(await tryWrite(write))) getUnsaved().chats.set(chat.conversationId, chat);
}

/** Updates the last messages of chats. */
export async function savePreviews(previews: ConversationPreview[]): Promise<void> {
  const areSaved = await tryWrite(advancePreviews(previews));
  const { chats, lastMessages } = getUnsaved();
  for (const preview of previews) {
    if (!areSaved || chats.has(preview.conversationId)) lastMessages.set(preview.conversationId, preview);
  }
}

export function forgetUnsavedChats(conversationIds: string[]): void {
  const { chats, lastMessages } = getUnsaved();
  for (const id of conversationIds) {
    chats.delete(id);
    lastMessages.delete(id);
  }
}

/**
 * Adds unsaved chats and last messages to `stored`, which was read from the database: the chats with these
 * IDs, or the whole list.
 */
export function withUnsavedChats(stored: Chat[], ids?: string[]): Chat[] {
  const { chats, lastMessages } = getUnsaved();
  if (chats.size + lastMessages.size === 0) return stored;
  // Forget what the database has by now.
  for (const { conversationId, lastMessageSequence } of stored) {
    chats.delete(conversationId);
    const lastMessage = lastMessages.get(conversationId);
    if (lastMessage && BigInt(lastMessageSequence ?? 0) >= BigInt(lastMessage.sequence))
      lastMessages.delete(conversationId);
  }
  const missing = [...chats.values()].filter((chat) => !ids || ids.includes(chat.conversationId));
  const unsaved = [...stored, ...missing].flatMap((chat) => {
    const lastMessage = lastMessages.get(chat.conversationId);
    if (lastMessage) return { ...chat, ...toPreviewFields(lastMessage) };
    return chats.has(chat.conversationId) ? chat : [];
  });
  return mergeIntoConversationList(
    stored,
    unsaved.map(({ conversationId }) => conversationId),
    unsaved,
  );
}

const toPreviewFields = (last: ConversationPreview) => ({
  lastMessageAt: last.createdAt,
  lastMessageSequence: last.sequence,
  lastMessageSenderId: last.senderId,
  lastPreviewText: last.previewText,
  lastPreviewStatus: last.previewStatus,
  lastPreviewKind: last.previewKind ?? null,
  lastPreviewCallerId: last.previewCallerId ?? null,
  lastPreviewCallOutcome: last.previewCallOutcome ?? null,
});
