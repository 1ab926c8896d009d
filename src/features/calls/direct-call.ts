import { rejectIfAccountChanged } from '@/core/current-account';
import { resolveDirectConversationId } from '@/features/navigation/direct-chats';
import { spaceIdOf } from '@/model/spaces';
import type { CallMedia } from '@/model/types/calls';
import { getArchivedDirectConversation, getLocalConversation } from '@/storage/conversations';
import { useConversationListStore } from '@/store/conversation-list-store';
import { startCall } from './call-service';

interface Person {
  id: string;
  name: string;
  avatarUri?: string | null;
}

interface DirectCallOptions {
  conversationId?: string;
  /** Looks for a chat in this space only; in any space if omitted. */
  spaceId?: string;
}

/** Calls a user in their direct chat, creating it if needed. Throws if it cannot be created. */
export async function startDirectCall(
  { id, name, avatarUri = null }: Person,
  media: CallMedia,
  { conversationId, spaceId }: DirectCallOptions = {},
) {
  // The chat of an old call may have been removed from the device together with its space.
  const localChat = conversationId ? await getLocalConversation(conversationId) : null;
  const chatId = localChat?.conversationId ?? (await findOrCreateChat(id, spaceId));
  await startCall(chatId, { id, name, avatarUri }, media);
}

async function findOrCreateChat(userId: string, spaceId?: string): Promise<string> {
  const listedChatId = findListedChatId(userId, spaceId);
  if (listedChatId) return listedChatId;
  if (!spaceId) {
    const archivedChat = await rejectIfAccountChanged(getArchivedDirectConversation(userId));
    if (archivedChat) return archivedChat.conversationId;
  }
  return rejectIfAccountChanged(resolveDirectConversationId(userId, spaceId));
}

function findListedChatId(userId: string, spaceId?: string): string | undefined {
  const { conversations } = useConversationListStore.getState();
  return conversations.find(
    (chat) =>
      chat.type === 'direct' && chat.participantId === userId && (!spaceId || spaceIdOf(chat) === spaceId),
  )?.conversationId;
}
