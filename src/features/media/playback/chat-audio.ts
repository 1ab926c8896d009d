import { isAudioAttachment, type MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { rememberSongRef } from './song-refs';

/**
 * Returns the ids of all voice messages and songs of a chat, and its songs, both oldest first. Records which
 * message each one belongs to. The rows are newest first.
 */
export function listChatAudio(conversationId: string, rows: readonly MessageRow[]) {
  const order: string[] = [];
  const songs: MessageAttachment[] = [];
  for (const { isDeleted, attachments, messageId, senderId, createdAt } of [...rows].reverse()) {
    if (isDeleted) continue;
    for (const attachment of attachments) {
      if (!isAudioAttachment(attachment)) continue;
      order.push(attachment.attachmentId);
      if (!attachment.waveform) songs.push(attachment); // otherwise a voice message
      if (messageId)
        rememberSongRef(attachment.attachmentId, { messageId, conversationId, senderId, createdAt });
    }
  }
  return { order, songs };
}

/** Finds a voice message. Songs are ignored: they start automatically only while they are in view. */
export function findVoiceMessage(rows: readonly MessageRow[], attachmentId: string) {
  for (const row of rows) {
    const attachment = row.attachments.find((candidate) => candidate.attachmentId === attachmentId);
    if (attachment) return attachment.waveform ? { row, attachment } : null;
  }
  return null;
}
