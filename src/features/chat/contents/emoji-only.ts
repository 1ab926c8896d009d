import type { MessageRow } from '@/model/types/timeline';
import { plainTextOf } from '../rows/row-text';

const MAX_EMOJI = 6;
const EMOJI = /[\p{Extended_Pictographic}\p{Regional_Indicator}]/gu;
const ONLY_EMOJI =
  /^(?:[\p{Extended_Pictographic}\p{Regional_Indicator}]|[\u200D\uFE0F\u20E3\u{1F3FB}-\u{1F3FF}\s])+$/u;

/** Returns the text of a message of a few emoji, displayed large and without a bubble; otherwise null. */
export function getEmojiOnlyText(row: MessageRow): string | null {
  if (row.forwardedFromSenderId) return null;
  const text = plainTextOf(row).trim();
  if (!ONLY_EMOJI.test(text)) return null;
  const count = text.match(EMOJI)?.length ?? 0;
  return count > 0 && count <= MAX_EMOJI ? text : null;
}
