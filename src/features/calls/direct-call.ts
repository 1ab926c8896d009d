import { forThisAccount } from '@/core/this-account';
import { resolveDirectConversationId } from '@/features/navigation/open-chat';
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
  /** The chat in this space; without it, in any. */
  spaceId?: string;
}

/** Calls somebody in the direct chat with him, which is made if there is none. Throws when there can be none. */
export async function startDirectCall(
  { id, name, avatarUri = null }: Person,
  media: CallMedia,
  { conversationId, spaceId }: DirectCallOptions = {},
) {
  // The chat of an old call may have left the device, with its space.
  const known = conversationId ? await getLocalConversation(conversationId) : null;
  const chat =
    known?.conversationId ??
    listedChatWith(id, spaceId) ??
    (spaceId ? null : await forThisAccount(getArchivedDirectConversation(id)))?.conversationId ??
    (await forThisAccount(resolveDirectConversationId(id, spaceId)));
  await startCall(chat, { id, name, avatarUri }, media);
}

function listedChatWith(userId: string, wantedSpaceId?: string): string | undefined {
  const { conversations } = useConversationListStore.getState();
  return conversations.find(
    (chat) =>
      chat.type === 'direct' &&
      chat.participantId === userId &&
      (!wantedSpaceId || spaceIdOf(chat) === wantedSpaceId),
  )?.conversationId;
}
