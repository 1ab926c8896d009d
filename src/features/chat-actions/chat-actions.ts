/** Actions on a chat, for the chat lists and partly for the menu inside the chat. */
import { router } from 'expo-router';
import {
  clearConversationHistory,
  deleteConversationForAll,
  markConversationReactionsSeen,
} from '@/api/conversations-api';
import { AccountChangedError, rejectIfAccountChanged } from '@/core/current-account';
import { blockUser, confirmBlockUser, unblockUserWithToast } from '@/features/people/block-actions';
import { confirmRemoveContact } from '@/features/people/remove-contact';
import { ApiError } from '@/session/api-client';
import { deleteMessagesForConversation } from '@/storage/messages';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert } from '@/store/alert-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useDraftStore } from '@/store/draft-store';
import { failureMessage } from '@/store/failure-message';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import {
  discardAllPending,
  markConversationReadLocalFirst,
  unreadReactionMessageIds,
} from '@/store/message-store';
import { useScheduledMessageStore } from '@/store/scheduled-store';
import { toast } from '@/store/toast';
import {
  closePaneOf,
  formatScheduledMessagesWarning,
  getLeaveOrDeleteError,
  leaveGroup,
} from './leave-group';

type Chat = LocalConversationRecord;

/** A direct chat and its other participant, as known from the chat list. */
export type DirectChat = Pick<
  Chat,
  'conversationId' | 'participantId' | 'participantIsBot' | 'participantDisplayName' | 'participantUsername'
>;

const TRY_AGAIN = 'Проверьте соединение и попробуйте снова.';

/** Awaits an action and alerts the user if it fails. */
export async function alertOnFailure(
  action: Promise<unknown>,
  text: string | ((reason: unknown) => string) = TRY_AGAIN,
): Promise<void> {
  try {
    await action;
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    const message = failureMessage(error, typeof text === 'function' ? text(error) : text);
    appAlert('Не удалось выполнить действие', message);
  }
}

export function markChatRead({ conversationId, lastMessageSequence, hasUnreadReaction }: Chat) {
  if (lastMessageSequence) markConversationReadLocalFirst(conversationId, lastMessageSequence);
  if (!hasUnreadReaction) return;
  unreadReactionMessageIds().delete(conversationId);
  void useConversationListStore.getState().setUnreadReaction(conversationId, false);
  markConversationReactionsSeen(conversationId).catch(() => {}); // opening the chat reports it again
}

export function toggleContact({ participantId }: Pick<Chat, 'participantId'>) {
  if (!participantId) return;
  const { isContact, add } = useContactsStore.getState();
  if (isContact(participantId)) confirmRemoveContact(participantId);
  else void alertOnFailure(add(participantId), `Не удалось добавить контакт. ${TRY_AGAIN}`);
}

export function toggleBlock({
  participantId,
  participantIsBot,
  participantDisplayName,
  participantUsername,
}: DirectChat) {
  if (!participantId) return;
  const user = { id: participantId, isBot: participantIsBot };
  const name = participantDisplayName?.trim() || participantUsername || 'пользователя';
  if (useBlockedUsersStore.getState().ids.has(participantId)) void unblockUserWithToast(user, name);
  else confirmBlockUser(user, name);
}

export async function clearHistory({ conversationId }: Pick<Chat, 'conversationId'>): Promise<void> {
  await clearConversationHistory(conversationId);
  await deleteMessagesForConversation(conversationId);
}

export const shouldLeaveOnDelete = ({ type, myRole }: Chat): boolean =>
  type === 'group' && myRole !== 'OWNER';

/** Alerts the user on failure instead of throwing. */
export function leaveOrDeleteGroup(chat: Chat): Promise<void> {
  const group = { id: chat.conversationId, isChannel: chat.isChannel };
  if (shouldLeaveOnDelete(chat))
    return alertOnFailure(leaveGroup(group), (reason) => getLeaveOrDeleteError(reason, group, 'leave'));
  return alertOnFailure(removeChat(chat.conversationId, clearConversationHistory));
}

export function confirmDeleteDirect(chat: DirectChat, onDeleted?: () => void) {
  const name = chat.participantDisplayName?.trim() || chat.participantUsername || 'собеседника';
  const label = chat.participantIsBot ? 'Заблокировать бота' : `Также удалить для ${name}`;
  appAlert(
    'Удалить чат',
    `Удалить чат с ${name} без возможности восстановления?${formatScheduledMessagesWarning(chat.conversationId)}`,
    [
      { text: 'Отмена', style: 'cancel' },
      {
        text: 'Удалить чат',
        style: 'destructive',
        onPress: (_value, checked) => {
          if (checked && chat.participantIsBot && chat.participantId) {
            // The chat is deleted even if this fails.
            void blockUser({ id: chat.participantId, isBot: true }, name);
          }
          const deleteHistory =
            checked && !chat.participantIsBot ? deleteConversationForAll : clearConversationHistory;
          void alertOnFailure(
            removeChat(chat.conversationId, deleteHistory).then(onDeleted),
            getDeletionFailureText,
          );
        },
      },
    ],
    { checkbox: { label } },
  );
}

/** If either user has blocked the other, the chat cannot be deleted for both. */
const getDeletionFailureText = (reason: unknown): string =>
  reason instanceof ApiError && reason.status === 403
    ? 'Сейчас чат можно удалить только у себя: уберите отметку и попробуйте снова.'
    : TRY_AGAIN;

/** Also discards the draft, scheduled and unsent messages: sending them would bring the chat back. */
async function removeChat(
  conversationId: string,
  deleteHistory: (id: string) => Promise<void>,
): Promise<void> {
  await deleteHistory(conversationId);
  await useScheduledMessageStore.getState().cancelAll(conversationId);
  await discardAllPending(conversationId);
  await deleteMessagesForConversation(conversationId);
  closePaneOf(conversationId);
  useDraftStore.getState().clearDraft(conversationId);
  await useConversationListStore.getState().hideConversation(conversationId);
}

/** Keeps the mute that archiving set. */
export const unarchive = ({ conversationId }: Chat): Promise<void> =>
  useConversationListStore.getState().unarchiveConversation(conversationId);

const HIDE_FAILED = 'Не удалось скрыть чат — проверьте соединение';

export async function moveToSecret({ conversationId }: Chat): Promise<void> {
  try {
    await useConversationListStore.getState().setSecret(conversationId, true);
    toast('Чат перенесён в скрытые');
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Ошибка', failureMessage(error, HIDE_FAILED));
  }
}

/** Hides the chat if another device has set a phrase meanwhile; otherwise asks the user to set one. */
export async function askForSecretPhrase(chat: Chat): Promise<void> {
  const isLoaded = await rejectIfAccountChanged(useHiddenChatsStore.getState().load());
  if (useHiddenChatsStore.getState().verifier) return moveToSecret(chat);
  if (!isLoaded) return appAlert('Ошибка', HIDE_FAILED);
  appAlert(
    'Скрытые чаты',
    'Сначала задайте фразу для папки скрытых чатов в «Конфиденциальности». Её ввод в поиске чатов открывает папку.',
    [
      { text: 'Отмена', style: 'cancel' },
      {
        text: 'Задать фразу',
        onPress: () => {
          useHiddenChatsStore.setState({ shouldOpenPhraseSheet: true });
          router.push('/profile/privacy');
        },
      },
    ],
  );
}

export async function moveOutOfSecret({ conversationId }: Chat): Promise<void> {
  try {
    await useConversationListStore.getState().setSecret(conversationId, false);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Ошибка', failureMessage(error, 'Не удалось вернуть чат — проверьте соединение'));
  }
}
