import { parseTaggedContent } from '../message-content';
import { appendQuoteRange, splitQuoteRange } from '../quote-range';
import { encodeAttachmentMessage, type MessageAttachment } from './attachments';
import { parseTagged } from './values';

/**
 * Replaces the text and files of a message, and keeps the rest: the quoted fragment, the quoted feed post,
 * a bot's buttons. No format combines files with a feed post or buttons, so the files win.
 */
export function buildEditedContent(
  oldText: string | null | undefined,
  newText: string,
  attachments: MessageAttachment[],
): string {
  const content = parseTaggedContent(oldText);
  const { range } = splitQuoteRange((content ? content.caption : oldText) ?? '');
  const text = splitQuoteRange(newText).range ? newText : appendQuoteRange(newText, range);
  if (attachments.length > 0) return encodeAttachmentMessage(text, attachments);
  const { tag, textKey } = content?.kind ?? {};
  return tag && textKey ? tag + JSON.stringify({ ...parseTagged(oldText, tag), [textKey]: text }) : text;
}
