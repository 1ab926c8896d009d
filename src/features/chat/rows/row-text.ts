import { stripMarkup } from '@/model/markup';
import { getSystemNoticeText } from '@/model/notices';
import { stripQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';

export const GONE_TEXT = 'Сообщение удалено';

/** What a message says, without markup. Quotes count their place in this text, so it is not trimmed. */
export function plainTextOf(row: MessageRow): string {
  if (row.systemNoticePayload) return getSystemNoticeText(row.systemNoticePayload);
  return stripMarkup(stripQuoteRange(row.renderText ?? ''));
}

/** The same where something refers to the message: an answer, a pin. It is never empty. */
export function quotedTextOf(row: MessageRow): string {
  if (row.isDeleted) return GONE_TEXT;
  const text = plainTextOf(row);
  return text.trim() ? text : 'Сообщение';
}
