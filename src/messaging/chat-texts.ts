import { attachmentPreviewText } from '@/model/contents/attachments';
import { formatMemberCount } from '@/model/count-texts';
import { foldForSearch } from '@/model/letters';
import { stripMarkup } from '@/model/markup';
import { resolveContactName } from '@/model/people';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';

/** The other person of a direct chat, as the chat list knows him. */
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
  unnamedGroup = 'Группа',
): string {
  if (chat.type === 'direct') {
    const person = participantOf(chat);
    return person ? resolveContactName(person, alias) : 'Пользователь';
  }
  return ownLabel(chat) ?? chat.decryptedTitle ?? chat.title ?? unnamedGroup;
}

/** The fixed names of the two chats that everybody has for himself. */
export function ownLabel({ type, isSaved }: LocalConversationRecord): string | null {
  if (type === 'system') return 'Уведомления';
  return isSaved ? 'Избранное' : null;
}

/** Whether one of the names by which a user may know the chat holds what he typed. */
export function hasNameLike(
  chat: LocalConversationRecord,
  alias: string | null | undefined,
  query: string,
): boolean {
  const wanted = foldForSearch(query.trim());
  return (
    !wanted ||
    [
      alias,
      ownLabel(chat),
      chat.decryptedTitle,
      chat.title,
      chat.participantDisplayName,
      chat.participantUsername,
    ].some((name) => foldForSearch(name).includes(wanted))
  );
}

/**
 * The last message of a chat, or what stands for it. `sender` is who wrote it, where that has to be said. Before the
 * list is complete nobody knows which chats are empty.
 */
export function previewText(chat: LocalConversationRecord, sender: string | null, isComplete = true): string {
  if (chat.type === 'system') return chat.lastPreviewText ?? 'Системные уведомления';
  const text = decodedPreview(chat);
  if (text !== null) return sender ? `${sender}: ${text}` : text;
  // Messages whose text has not come yet are no empty chat.
  if (!isComplete || chat.lastMessageSequence !== null || chat.unreadCount > 0) return '';
  if (chat.type === 'direct' || chat.isSaved) return 'Нет сообщений';
  return formatMemberCount(chat.memberCount ?? 0);
}

function decodedPreview({ lastPreviewStatus, lastPreviewText }: LocalConversationRecord): string | null {
  if (lastPreviewStatus === 'failed') return '⚠️ Не удалось расшифровать сообщение';
  if (lastPreviewStatus === 'missing_session') return '🔒 Ждём ключ шифрования…';
  return stripMarkup(lastPreviewText);
}

/** Only by its status: a delivered message that the list lacks may be old, as on a new device. */
export const isOnItsWay = (newest: MessageRow | undefined): boolean =>
  newest?.sendStatus === 'pending' || newest?.sendStatus === 'failed';

function beginningOfRow({ renderText, pendingAttachments, attachments }: MessageRow): string | null {
  const text = attachmentPreviewText(renderText, attachments);
  return text || (pendingAttachments.length > 0 ? 'Вложение' : null);
}

/** The user's own newest text until the list has it, too: leaving the chat, he would see the message before it for a moment. */
export function textAheadOfList(
  newest: MessageRow | undefined,
  { lastMessageSequence }: Pick<LocalConversationRecord, 'lastMessageSequence'>,
): string | null {
  if (!newest?.isOwn || newest.isDeleted) return null;
  const { sequence, sendStatus } = newest;
  const isAhead =
    sequence === null ? sendStatus !== 'delivered' : BigInt(sequence) > BigInt(lastMessageSequence ?? 0);
  return isAhead ? beginningOfRow(newest) : null;
}

export const badgeCount = (count: number): string => (count > 99 ? '99+' : String(count));
