import { type MessageAttachment, parseAttachment } from './contents/attachments';
import { asList, asNonEmptyText, asObject, asText, omitUndefined } from './contents/values';
import { forwardableText } from './message-content';
import type { MessageEnvelope } from './types/messages';
import type { MessageRow } from './types/timeline';

/** A message to forward to other chats. */
export interface ForwardItem {
  /** The text to send: a poll or location with its tag. For a message with files, only their caption. */
  text: string;
  /** The credited author. */
  senderId?: string;
  attachments?: MessageAttachment[];
}

/** Returns who wrote a forwarded message. Once edited, its text is that of the user who forwarded it. */
export const originalAuthorId = (message: Pick<MessageEnvelope, 'editedAt' | 'forwardedFromSenderId'>) =>
  message.editedAt ? null : message.forwardedFromSenderId;

/** Takes messages in any order and returns the oldest first, without those that have nothing to forward. */
export function forwardItemsOf(rows: readonly MessageRow[]): ForwardItem[] {
  return [...rows]
    .sort((a, b) => Number(BigInt(a.sequence ?? 0) - BigInt(b.sequence ?? 0)))
    .map((row) =>
      omitUndefined({
        text: forwardableText(row),
        senderId: row.forwardedFromSenderId ?? row.senderId ?? undefined,
        attachments: row.attachments.length > 0 ? row.attachments : undefined,
      }),
    )
    .filter(({ text, attachments }) => text || attachments);
}

/** Parses items from a URL. Anything but a list of messages yields an empty list. */
export function parseForwardItems(json: string): ForwardItem[] {
  let parsed: unknown;
  try {
    parsed = JSON.parse(json);
  } catch {
    return [];
  }
  const items = asList(parsed, Number.POSITIVE_INFINITY);
  return items.flatMap((value) => {
    const item = asObject(value);
    if (!item) return [];
    const attachments = asList(item.attachments).flatMap((file) => parseAttachment(file) ?? []);
    return omitUndefined({
      text: asText(item.text) ?? '',
      senderId: asNonEmptyText(item.senderId),
      attachments: attachments.length > 0 ? attachments : undefined,
    });
  });
}
