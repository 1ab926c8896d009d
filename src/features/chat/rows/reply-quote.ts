import { ownUserId } from '@/core/current-account';
import { previewOf } from '@/model/graphemes';
import { quotedFragment } from '@/model/quote-range';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatPeople } from '../chat-view';
import { quotedTextOf } from './row-text';

export interface ReplyQuote {
  label: string;
  text: string;
}

const UNKNOWN: ReplyQuote = { label: 'Ответ', text: 'Сообщение' };

/** Returns the author's name as displayed to the user. */
export function getAuthorLabel(
  row: MessageRow,
  detail: ConversationDetail | null,
  people: ChatPeople,
): string {
  if (row.isOwn) return 'Вы';
  if (row.systemNoticeType) return 'Уведомление';
  const peerId = detail?.participant?.id;
  return row.authorName ?? people.names[row.senderId ?? ''] ?? people.names[peerId ?? ''] ?? 'Собеседник';
}

/** Returns the quote above a reply, or a placeholder of the same height while the original is missing. */
export function getReplyQuote(
  row: MessageRow,
  original: MessageRow | undefined,
  detail: ConversationDetail | null,
  people: ChatPeople,
): ReplyQuote {
  if (row.feedQuote) {
    const { authorId, snippet } = row.feedQuote;
    return { label: authorId === ownUserId() ? 'Ваша запись в ленте' : 'Запись в ленте', text: snippet };
  }
  if (!original) return UNKNOWN;
  const text = quotedTextOf(original);
  // The reply stores only the position of the quoted text, which an edit may have replaced.
  const isChanged = original.isDeleted || (original.editedAt ?? '') > row.createdAt;
  const fragment = isChanged ? null : quotedFragment(row.renderText ?? '', text);
  return { label: getAuthorLabel(original, detail, people), text: previewOf(fragment ?? text.trim()) };
}
