import { createDirectConversation } from '@/api/conversations-api';
import { rejectIfAccountChanged } from '@/core/current-account';
import { nonGlobalSpaceId, spaceIdOf } from '@/model/spaces';
import { ApiError } from '@/session/api-client';
import { getArchivedDirectConversation } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { resolveFallbackSpaceId, useSpacesStore } from '@/store/spaces-store';

/**
 * Returns the direct chat with a user in this space, if it is in the chat list. A bot's chat is also found in
 * other spaces, unless `onlyThisSpace` is set.
 */
export function findListedDirectChat(
  userId: string,
  spaceId: string,
  onlyThisSpace = false,
): LocalConversationRecord | undefined {
  const chats = useConversationListStore
    .getState()
    .conversations.filter((chat) => chat.type === 'direct' && chat.participantId === userId);
  const chatInSpace = chats.find((chat) => spaceIdOf(chat) === spaceId);
  if (chatInSpace || onlyThisSpace) return chatInSpace;
  // A bot has one chat for all spaces; a person's chat belongs to the space it was created in.
  const getLastMessageTime = (chat: LocalConversationRecord) => chat.lastMessageAt ?? '';
  let newest: LocalConversationRecord | undefined;
  for (const chat of chats) {
    if (chat.participantIsBot && (!newest || getLastMessageTime(chat) > getLastMessageTime(newest)))
      newest = chat;
  }
  return newest;
}

/**
 * Returns a bot's chat from the archive, which the chat list does not always contain. Bots have one chat for
 * all spaces.
 */
export async function findArchivedBotChat(userId: string) {
  // If the local database cannot be read, callers create the chat, and the server returns the existing one.
  const archivedChat = await rejectIfAccountChanged(getArchivedDirectConversation(userId).catch(() => null));
  return archivedChat?.participantIsBot ? archivedChat : undefined;
}

export const createDirectChat = (userId: string, spaceId: string) =>
  createDirectConversation(userId, nonGlobalSpaceId({ spaceId }) ?? undefined);

/** Returns the id of the direct chat with a user, creating the chat if there is none. */
export async function resolveDirectConversationId(userId: string, spaceId?: string | null): Promise<string> {
  const targetSpaceId = spaceId ?? resolveFallbackSpaceId(useSpacesStore.getState().spaces);
  const existingChat = findListedDirectChat(userId, targetSpaceId) ?? (await findArchivedBotChat(userId));
  return existingChat?.conversationId ?? (await createDirectChat(userId, targetSpaceId)).id;
}

/** Reasons why the server does not allow a direct chat, checked in this order. */
const DIRECT_CHAT_ERRORS: [code: string, title: string, message: string][] = [
  ['BOT_ACCESS_CLOSED', 'Доступ закрыт', 'Доступ к боту закрыт'],
  [
    'PARENTAL_CONTROL_RESTRICTED',
    'Ограничение родительского контроля',
    'Родителю отправлен запрос. Написать можно будет после его одобрения.',
  ],
  [
    'PARENTAL_SPACE_RESTRICTED',
    'Ограничение родительского контроля',
    'В этом пространстве переписка недоступна.',
  ],
];

/** Alerts the user why a direct chat is not allowed. Returns false if the error has another cause. */
export function alertDirectChatRefusal(error: unknown): boolean {
  const body = error instanceof ApiError && error.status === 403 ? JSON.stringify(error.body) : '';
  const knownError = DIRECT_CHAT_ERRORS.find(([code]) => body.includes(code));
  if (knownError) appAlert(knownError[1], knownError[2]);
  return knownError !== undefined;
}
