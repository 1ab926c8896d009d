import { stripMarkup } from '@/model/markup';
import { getSystemNoticeText } from '@/model/notices';
import { stripQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';

export const DELETED_TEXT = 'Сообщение удалено';

/** Returns the text of a message without markup. It is not trimmed, because quotes store offsets in it. */
export function plainTextOf(row: MessageRow): string {
  if (row.systemNoticePayload) return getSystemNoticeText(row.systemNoticePayload);
  return stripMarkup(stripQuoteRange(row.renderText ?? ''));
}

/** Returns the text for references to the message, such as replies and pins. Never empty. */
export function quotedTextOf(row: MessageRow): string {
  if (row.isDeleted) return DELETED_TEXT;
  const text = plainTextOf(row);
  return text.trim() ? text : 'Сообщение';
}
