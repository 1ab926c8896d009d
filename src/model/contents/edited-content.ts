import { openTagged } from '../message-content';
import { encodeAttachmentMessage, type MessageAttachment } from './attachments';
import { parseTagged } from './values';

/**
 * An edit replaces the text and the files of a message. What else it carried stays as it was written: the quote of a
 * feed post, the buttons of a bot. No content holds these and files, too; there the files win.
 */
export function editedContent(
  before: string | null | undefined,
  text: string,
  attachments: MessageAttachment[],
): string {
  if (attachments.length > 0) return encodeAttachmentMessage(text, attachments);
  const { tag, textKey } = openTagged(before)?.kind ?? {};
  return tag && textKey ? tag + JSON.stringify({ ...parseTagged(before, tag), [textKey]: text }) : text;
}
