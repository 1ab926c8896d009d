import { createAccountGuard } from '@/core/current-account';
import { deleteRemovedChats, findChatsOutsideSpaces } from '@/storage/removed-spaces';
import { createEventHub } from '@/tools/event-hub';
import { useDraftStore } from '../draft-store';
import { useGroupMemberNamesStore } from '../group-member-names-store';
import { deleteChatLeftovers } from '../revealed-spaces';
import { useSpacesStore } from '../spaces-store';
import { refreshArchiveCounts, useConversationListStore } from './list';

export const chatRemovals = createEventHub<{ chats: ReadonlySet<string> }>('vanished-spaces');

/**
 * Listeners run when chats were removed from the device, usually along with their space; the set may be
 * empty. They discard whatever they show or store of these chats.
 */
export const onChatsRemoved = (listener: (chatIds: ReadonlySet<string>) => void) =>
  chatRemovals.on('chats', listener);

/** Reports removed comments. No list contains them: they disappear with the chat of their post. */
export const notifyCommentsRemoved = (conversationId: string) =>
  chatRemovals.emit('chats', new Set([conversationId]));

/** Deletes the chats of spaces that this device no longer shows. */
export async function dropHiddenSpacesLocally(): Promise<void> {
  if (await dropRemovedChats()) await useConversationListStore.getState().syncFromServer({ full: true });
}

/** Applies a change in which spaces this device shows. */
export async function applySpaceVisibilityLocally() {
  await dropRemovedChats();
  await useConversationListStore.getState().syncFromServer({ full: true }); // for spaces that are shown again
}

/**
 * Deletes the chats of spaces that are not in the list of spaces, once the server has returned a new one.
 * Returns false if nothing was removed.
 */
async function dropRemovedChats(): Promise<boolean> {
  const checkAccount = createAccountGuard();
  const listSpaceIds = () => useSpacesStore.getState().spaces.map(({ id }) => id);
  const spaceIdsBefore = listSpaceIds();
  const isUpToDate = await useSpacesStore.getState().refresh();
  const spaceIds = listSpaceIds();
  checkAccount();
  if (!isUpToDate || spaceIds.length === 0) return false;
  const chats = await findChatsOutsideSpaces(spaceIds);
  const { conversationIds } = chats;
  checkAccount();
  const wasSpaceRemoved = spaceIdsBefore.some((id) => !spaceIds.includes(id));
  if (conversationIds.length === 0 && !wasSpaceRemoved) return false;

  const removedIds = new Set(conversationIds);
  const { conversations } = useConversationListStore.getState();
  useConversationListStore.setState({
    conversations: conversations.filter(({ conversationId }) => !removedIds.has(conversationId)),
  });
  chatRemovals.emit('chats', removedIds);
  for (const id of conversationIds) useDraftStore.getState().clearDraft(id);

  await deleteRemovedChats(conversationIds, spaceIds);
  checkAccount();
  const { refreshFromLocal } = useConversationListStore.getState();
  await Promise.all([
    refreshFromLocal(),
    refreshArchiveCounts(),
    useGroupMemberNamesStore.getState().refresh(),
  ]);
  await deleteChatLeftovers(chats);
  return true;
}
