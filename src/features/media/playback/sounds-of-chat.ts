import { isAudioAttachment, type MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { rememberSongRef } from './song-refs';

/** What can be heard in a chat, oldest first: all of it by id, and the songs. Takes the rows newest first. */
export function soundsOfChat(conversationId: string, rows: readonly MessageRow[]) {
  const order: string[] = [];
  const songs: MessageAttachment[] = [];
  for (const { isDeleted, attachments, messageId, senderId, createdAt } of [...rows].reverse()) {
    for (const attachment of isDeleted ? [] : attachments) {
      if (!isAudioAttachment(attachment)) continue;
      order.push(attachment.attachmentId);
      if (!attachment.waveform) songs.push(attachment); // otherwise a voice message
      if (messageId)
        rememberSongRef(attachment.attachmentId, { messageId, conversationId, senderId, createdAt });
    }
  }
  return { order, songs };
}

/** Where a voice message stands. A song is none: out of view nobody has chosen it. */
export function findVoice(rows: readonly MessageRow[], attachmentId: string) {
  for (const row of rows) {
    const attachment = row.attachments.find((sound) => sound.attachmentId === attachmentId);
    if (attachment) return attachment.waveform ? { row, attachment } : null;
  }
  return null;
}
