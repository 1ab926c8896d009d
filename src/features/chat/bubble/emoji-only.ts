import { stripMarkup } from '@/model/markup';
import type { MessageRow } from '@/model/types/timeline';
import { stripQuoteRange } from '../text/quote-range';

const MOST_EMOJI = 6;
const EMOJI = /[\p{Extended_Pictographic}\p{Regional_Indicator}]/gu;
const JOINERS = /[\u200D\uFE0F\u20E3\u{1F3FB}-\u{1F3FF}\s]/gu;

/** A message of a few emoji and nothing else is drawn large and without a bubble; its text, or null. */
export function emojiOnlyText(row: MessageRow): string | null {
  if (row.forwardedFromSenderId || row.attachments.length > 0 || row.pendingAttachments.length > 0)
    return null;
  const text = stripMarkup(stripQuoteRange(row.renderText ?? '')).trim();
  const count = text.match(EMOJI)?.length ?? 0;
  if (count === 0 || count > MOST_EMOJI) return null;
  return text.replace(EMOJI, '').replace(JOINERS, '') === '' ? text : null;
}
