import { type MessageAttachment, parseAttachment } from './contents/attachments';
import { asFilledText, asList, asObject, asText, withoutAbsent } from './contents/values';
import { travellingText } from './message-content';
import type { MessageEnvelope } from './types/messages';
import type { MessageRow } from './types/timeline';

/** A message that is sent on to other chats. */
export interface ForwardItem {
  /** As it travels: a poll or a place with its tag. Of a message with files only their caption. */
  text: string;
  /** The author who is credited. */
  senderId?: string;
  attachments?: MessageAttachment[];
}

/** Who wrote what a message passes on. Once edited, its words are those of whoever has sent it on. */
export const firstAuthorOf = (message: Pick<MessageEnvelope, 'editedAt' | 'forwardedFromSenderId'>) =>
  message.editedAt ? null : message.forwardedFromSenderId;

/** Of messages in any order, the oldest first. What holds nothing to send is left out. */
export function forwardItemsOf(rows: readonly MessageRow[]): ForwardItem[] {
  return [...rows]
    .sort((a, b) => Number(BigInt(a.sequence ?? 0) - BigInt(b.sequence ?? 0)))
    .map((row) =>
      withoutAbsent({
        text: travellingText(row),
        senderId: row.forwardedFromSenderId ?? row.senderId ?? undefined,
        attachments: row.attachments.length > 0 ? row.attachments : undefined,
      }),
    )
    .filter(({ text, attachments }) => text || attachments);
}

/** Out of an address. What is no list of messages is an empty one. */
export function parseForwardItems(json: string): ForwardItem[] {
  let items: unknown;
  try {
    items = JSON.parse(json);
  } catch {
    return [];
  }
  const picked = asList(items, Number.POSITIVE_INFINITY);
  return picked.flatMap((value) => {
    const item = asObject(value);
    if (!item) return [];
    const attachments = asList(item.attachments).flatMap((file) => parseAttachment(file) ?? []);
    return withoutAbsent({
      text: asText(item.text) ?? '',
      senderId: asFilledText(item.senderId),
      attachments: attachments.length > 0 ? attachments : undefined,
    });
  });
}
