import { getConversationErrorMessage } from '@/api/conversation-errors';
import { deleteGroupConversation, removeConversationMember } from '@/api/conversations-api';
import { AccountChangedError, ownUserId } from '@/core/current-account';
import { pluralWord } from '@/model/plural';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useDraftStore } from '@/store/draft-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useScheduledMessageStore } from '@/store/scheduled-store';

/** A group or channel. */
export interface GroupRef {
  id: string;
  isChannel?: boolean | null;
}

/** Removes the user from a group. The caller navigates away from the group's screens. */
export async function leaveGroup({ id }: GroupRef): Promise<void> {
  const userId = ownUserId();
  if (!userId) throw new AccountChangedError(); // signed out since the confirmation
  await removeConversationMember(id, userId);
  removeFromLists(id);
}

/** Deletes a group for all members. */
export async function deleteGroup({ id }: GroupRef): Promise<void> {
  await deleteGroupConversation(id);
  removeFromLists(id);
}

/** Removes the chat from lists and panes, along with its draft. */
function removeFromLists(id: string) {
  closePaneOf(id);
  useDraftStore.getState().clearDraft(id);
  void useConversationListStore.getState().syncFromServer();
}

export function closePaneOf(id: string) {
  const pane = useWidePaneStore.getState();
  if (pane.chatId === id) pane.clear();
}

/** Returns the message for a group or channel that could not be left or deleted. */
export function getLeaveOrDeleteError(
  reason: unknown,
  { isChannel }: GroupRef,
  action: 'leave' | 'delete',
): string {
  if (action === 'leave') return getConversationErrorMessage(reason, 'removeMember');
  return isChannel ? 'Не удалось удалить канал' : 'Не удалось удалить группу';
}

/** For confirmation dialogs: leaving or deleting a chat cancels the user's scheduled messages in it. */
export function formatScheduledMessagesWarning(chatId: string): string {
  const count = useScheduledMessageStore.getState().countByConversation[chatId] ?? 0;
  const word = pluralWord(count, 'сообщение', 'сообщения', 'сообщений');
  return count > 0 ? ` ${count} отложенных ${word} будут отменены.` : '';
}
