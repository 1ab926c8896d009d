import { perWorld } from '@/core/account-store';
import { getLocalInboxState } from '@/messaging/inbox-state';
import {
  changeLocalConversation,
  relistLocalConversations,
  touchConversations,
} from '@/storage/conversations';
import { isDeviceFull } from '@/storage/db-errors';
import type { ConversationTouch, LocalConversationRecord } from '@/storage/types';

/**
 * What a full device cannot write of its chats: new ones, last messages, and settings that the server has taken. It lies
 * over the list until the device has it, or something newer.
 */

type Chat = LocalConversationRecord;

const worldUnkept = perWorld(() => ({
  chats: new Map<string, Chat>(),
  lastMessages: new Map<string, ConversationTouch>(),
  settings: new Map<string, Partial<Chat>>(),
  /** How far the device had followed the inbox when it last found no room for settings. */
  revision: null as string | null,
}));

/** Answers whether the device could write it. */
export const isWritten = (write: Promise<void>) =>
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

/** Moves the chats' last messages forward. */
export async function keepLastMessages(touches: ConversationTouch[]): Promise<void> {
  const areKept = await isWritten(touchConversations(touches));
  const { chats, lastMessages } = worldUnkept();
  for (const touch of touches) {
    if (!areKept || chats.has(touch.conversationId)) lastMessages.set(touch.conversationId, touch);
  }
}

/** Not for those that move a chat into another list: that one would not have it. */
export async function keepSettings(conversationId: string, changes: Partial<Chat>): Promise<void> {
  const isKept = await isWritten(changeLocalConversation(conversationId, changes));
  const unkept = worldUnkept();
  const { settings } = unkept;
  if (!isKept) unkept.revision = (await getLocalInboxState()).revision;
  const before = settings.get(conversationId);
  if (!isKept || before) settings.set(conversationId, { ...before, ...changes });
}

export function forgetUnkept(conversationIds: string[]): void {
  const { chats, lastMessages, settings } = worldUnkept();
  for (const id of conversationIds) {
    for (const unkept of [chats, lastMessages, settings]) unkept.delete(id);
  }
}

/** The device has taken the server's lists over: there is room again. */
export const forgetSettings = () => worldUnkept().settings.clear();

/** What the device has taken of the inbox since tells them, too, or newer ones of another device. */
export async function forgetOldSettings(): Promise<void> {
  const { settings, revision } = worldUnkept();
  if (settings.size > 0 && (await getLocalInboxState()).revision !== revision) settings.clear();
}

/** The chat as it is set, whether or not the device could write that. */
export const asSet = (chat: Chat): Chat => ({ ...chat, ...worldUnkept().settings.get(chat.conversationId) });

/** What was read of the device, as it would be had there been room. Without `ids` the whole list was read. */
export function withUnkept(stored: Chat[], ids?: string[]): Chat[] {
  const { chats, lastMessages, settings } = worldUnkept();
  if (chats.size + lastMessages.size + settings.size === 0) return stored;
  for (const { conversationId, lastMessageSequence } of stored) {
    chats.delete(conversationId);
    const last = lastMessages.get(conversationId);
    if (last && BigInt(lastMessageSequence ?? 0) >= BigInt(last.sequence))
      lastMessages.delete(conversationId);
  }
  const missing = [...chats.values()].filter((chat) => !ids || ids.includes(chat.conversationId));
  const changed = [...stored, ...missing].flatMap((chat) => {
    const last = lastMessages.get(chat.conversationId);
    const set = settings.get(chat.conversationId);
    if (last || set) return { ...chat, ...(last && lineOf(last)), ...set };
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
