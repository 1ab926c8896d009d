import { getMessage } from '@/api/messages-api';
import { contextOfRecord } from '@/messaging/chat-context';
import { editedContent } from '@/model/contents/edited-content';
import { parseAttachmentMessage } from '@/model/message-content';
import { getLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { messageRecordFromEnvelope } from '@/storage/messages';
import type { PendingOperation } from '@/storage/types';
import { openEnvelope } from '../decode';
import { seal } from './edits';

/**
 * What a waiting edit has to say by now. It holds the whole message as this device knew it; files that another device has
 * deleted since stay deleted.
 */
export async function renewEdit({ conversationId, targetId, payload }: PendingOperation): Promise<string> {
  const ciphertext = String(payload?.ciphertext);
  const known = payload?.files;
  const conversation = await getLocalConversation(conversationId, getAccountDb());
  if (!targetId || !conversation || !Array.isArray(known) || known.length === 0) return ciphertext;
  const record = messageRecordFromEnvelope(await getMessage(conversationId, targetId));
  const [present, own] = await Promise.all([
    openEnvelope(record, conversation.type),
    openEnvelope({ ...record, ciphertext }, conversation.type),
  ]);
  if (present.renderText === null || own.renderText === null) return ciphertext;
  const there = parseAttachmentMessage(present.renderText).attachments.map(
    ({ attachmentId }) => attachmentId,
  );
  const { caption, attachments } = parseAttachmentMessage(own.renderText);
  const left = attachments.filter(
    ({ attachmentId }) => there.includes(attachmentId) || !known.includes(attachmentId),
  );
  if (left.length === attachments.length) return ciphertext;
  const plaintext = editedContent(own.renderText, caption ?? '', left);
  return seal(contextOfRecord(conversation), plaintext, { record });
}
