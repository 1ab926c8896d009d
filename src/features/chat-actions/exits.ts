import { getConversationErrorMessage } from '@/api/conversation-errors';
import { deleteGroupConversation, removeConversationMember } from '@/api/conversations-api';
import { LateAnswerError, ownUserId } from '@/core/this-account';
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

/** For oneself. Whoever calls it leads away from the screens of the group. */
export async function leaveGroup({ id }: GroupRef): Promise<void> {
  const userId = ownUserId();
  if (!userId) throw new LateAnswerError(); // signed out since the question
  await removeConversationMember(id, userId);
  takeAway(id);
}

/** For everybody. */
export async function deleteGroup({ id }: GroupRef): Promise<void> {
  await deleteGroupConversation(id);
  takeAway(id);
}

/** No list and no pane goes on showing it, and what was half written there goes with it. */
function takeAway(id: string) {
  closePaneOf(id);
  useDraftStore.getState().clearDraft(id);
  void useConversationListStore.getState().syncFromServer();
}

export function closePaneOf(id: string) {
  const pane = useWidePaneStore.getState();
  if (pane.chatId === id) pane.clear();
}

/** What every screen says when it did not work. */
export function exitFailure(reason: unknown, { isChannel }: GroupRef, way: 'leave' | 'delete'): string {
  if (way === 'leave') return getConversationErrorMessage(reason, 'removeMember');
  return isChannel ? 'Не удалось удалить канал' : 'Не удалось удалить группу';
}

/** For the question before a way out: whoever leaves or deletes a chat loses what he has planned there. */
export function cancelledWith(chatId: string): string {
  const count = useScheduledMessageStore.getState().countByConversation[chatId] ?? 0;
  const word = pluralWord(count, 'сообщение', 'сообщения', 'сообщений');
  return count > 0 ? ` ${count} отложенных ${word} будут отменены.` : '';
}
