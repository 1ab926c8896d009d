import { parseTagged } from '../content-values';
import { encodeAttachmentMessage, parseBotPayload, parseFeedReplyMessage } from '../message-content';
import type { MessageAttachment } from '../types/contents';

/**
 * An edit replaces the text and the files of a message. What else it carried stays as it was written: the
 * quote of a feed post, the buttons of a bot. No content holds these and files, too; there the files win.
 */
export function editedContent(
  before: string | null | undefined,
  text: string,
  attachments: MessageAttachment[],
): string {
  if (attachments.length > 0) return encodeAttachmentMessage(text, attachments);
  if (before && (parseFeedReplyMessage(before) || parseBotPayload(before))) {
    const tag = before.slice(0, before.indexOf('{'));
    return tag + JSON.stringify({ ...parseTagged(before, tag), t: text });
  }
  return text;
}
