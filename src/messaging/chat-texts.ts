import { attachmentPreviewText } from '@/model/contents/attachments';
import { formatMemberCount } from '@/model/count-texts';
import { foldForSearch } from '@/model/graphemes';
import { stripMarkup } from '@/model/markup';
import { resolveContactName } from '@/model/people';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';

/** Returns the other person in a direct chat, as the chat list knows them. */
export function participantOf(chat: LocalConversationRecord) {
  if (chat.type !== 'direct' || !chat.participantId) return null;
  return {
    id: chat.participantId,
    displayName: chat.participantDisplayName,
    username: chat.participantUsername,
    email: chat.participantEmail ?? '',
    avatar: chat.participantAvatar,
    avatarUrl: chat.participantAvatarUrl,
    isOnline: chat.participantIsOnline ?? false,
    lastSeenAt: chat.participantLastSeenAt,
  };
}

export function chatName(
  chat: LocalConversationRecord,
  alias: string | null | undefined,
  untitledGroupName = 'Группа',
): string {
  if (chat.type === 'direct') {
    const person = participantOf(chat);
    return person ? resolveContactName(person, alias) : 'Пользователь';
  }
  return builtInChatName(chat) ?? chat.decryptedTitle ?? chat.title ?? untitledGroupName;
}

/** Returns the fixed name of the two chats that every user has to themselves; null for other chats. */
export function builtInChatName({ type, isSaved }: LocalConversationRecord): string | null {
  if (type === 'system') return 'Уведомления';
  return isSaved ? 'Избранное' : null;
}

/** Returns whether any name by which the user may know the chat contains the query. */
export function matchesChatName(
  chat: LocalConversationRecord,
  alias: string | null | undefined,
  query: string,
): boolean {
  const foldedQuery = foldForSearch(query.trim());
  if (!foldedQuery) return true;
  const names = [
    alias,
    builtInChatName(chat),
    chat.decryptedTitle,
    chat.title,
    chat.participantDisplayName,
    chat.participantUsername,
  ];
  return names.some((name) => foldForSearch(name).includes(foldedQuery));
}

/**
 * Returns the text of a chat's last message, or a placeholder. `sender` is its author, where one is shown.
 * Until the list is complete, no chat counts as empty.
 */
export function previewText(chat: LocalConversationRecord, sender: string | null, isComplete = true): string {
  if (chat.type === 'system') return chat.lastPreviewText ?? 'Системные уведомления';
  const text = decodedPreview(chat);
  if (text !== null) return sender ? `${sender}: ${text}` : text;
  // A chat whose messages have not arrived yet is not empty.
  if (!isComplete || chat.lastMessageSequence !== null || chat.unreadCount > 0) return '';
  if (chat.type === 'direct' || chat.isSaved) return 'Нет сообщений';
  return formatMemberCount(chat.memberCount ?? 0);
}

function decodedPreview({ lastPreviewStatus, lastPreviewText }: LocalConversationRecord): string | null {
  if (lastPreviewStatus === 'failed') return '⚠️ Не удалось расшифровать сообщение';
  if (lastPreviewStatus === 'missing_session') return '🔒 Ждём ключ шифрования…';
  return stripMarkup(lastPreviewText);
}

/**
 * Returns whether the newest message has not reached the server yet, also after a failed attempt. A message
 * that is missing in the chat list is no sign of that: on a new device, the list may lack old messages, too.
 */
export const isBeingSent = (newest: MessageRow | undefined): boolean =>
  newest?.sendStatus === 'pending' || newest?.sendStatus === 'failed';

function rowPreviewText({ renderText, pendingAttachments, attachments }: MessageRow): string | null {
  const text = attachmentPreviewText(renderText, attachments);
  return text || (pendingAttachments.length > 0 ? 'Вложение' : null);
}

/**
 * Returns the user's own newest text until the list has it. Otherwise the list would briefly show the message
 * before it when the user leaves the chat.
 */
export function optimisticPreviewText(
  newest: MessageRow | undefined,
  { lastMessageSequence }: Pick<LocalConversationRecord, 'lastMessageSequence'>,
): string | null {
  if (!newest?.isOwn || newest.isDeleted) return null;
  const { sequence, sendStatus } = newest;
  const isAhead =
    sequence === null ? sendStatus !== 'delivered' : BigInt(sequence) > BigInt(lastMessageSequence ?? 0);
  return isAhead ? rowPreviewText(newest) : null;
}

export const badgeCount = (count: number): string => (count > 99 ? '99+' : String(count));
