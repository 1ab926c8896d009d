import { getMessage } from '@/api/messages-api';
import { serverNow } from '@/core/clock';
import { contextOfRecord } from '@/messaging/chat-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import { editedContent } from '@/model/contents/edited-content';
import { parseAttachmentMessage } from '@/model/message-content';
import { mergeTicks } from '@/model/rich-text-lists';
import { getLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { messageRecordFromEnvelope } from '@/storage/messages';
import type { PendingOperation } from '@/storage/types';
import { openEnvelope } from '../decode';
import { type KnownContent, seal } from './edits';

/**
 * What a waiting edit has to say by now. It holds the whole message as this device knew it: what another device has changed
 * since stays. Of words that both have changed the newer ones do.
 */
export async function renewEdit(operation: PendingOperation): Promise<string> {
  const { conversationId, targetId, payload, createdAt } = operation;
  const ciphertext = String(payload?.ciphertext);
  const { files = [], texts = [] }: KnownContent = payload ?? {};
  const conversation = await getLocalConversation(conversationId, getAccountDb());
  if (!targetId || !conversation || files.length + texts.length === 0) return ciphertext;
  const record = messageRecordFromEnvelope(await getMessage(conversationId, targetId));
  if (record.ciphertext && texts.includes(record.ciphertext)) return ciphertext;
  const open = async (sealed = record.ciphertext) => {
    const { renderText } = await openEnvelope({ ...record, ciphertext: sealed }, conversation.type);
    return renderText === null ? null : { renderText, ...parseAttachmentMessage(renderText) };
  };
  const [before, own, present] = await Promise.all([
    texts[0] ? open(texts[0]) : null,
    open(ciphertext),
    open(),
  ]);
  if (!own || !present) return ciphertext;
  const writtenAt = Date.parse(createdAt) - Date.now() + serverNow();
  const isOlder = Date.parse(record.editedAt ?? '') > writtenAt;
  const words = wordsOf(before?.caption, own.caption, present.caption, isOlder);
  const left = filesOf(files, own.attachments, present.attachments);
  return seal(contextOfRecord(conversation), editedContent(own.renderText, words ?? '', left), { record });
}

/** Those that neither has deleted, and what either has added. */
function filesOf(known: string[], own: MessageAttachment[], present: MessageAttachment[]) {
  const ids = [own, present].map((files) => files.map(({ attachmentId }) => attachmentId));
  return [...own, ...present.filter(({ attachmentId }) => !ids[0]!.includes(attachmentId))].filter(
    ({ attachmentId }) => !known.includes(attachmentId) || ids.every((those) => those.includes(attachmentId)),
  );
}

type Words = string | null;

function wordsOf(before: Words | undefined, own: Words, present: Words, isOlder: boolean): Words {
  if (before === undefined) return own;
  return mergeTicks(before ?? '', own ?? '', present ?? '') ?? (isOlder ? present : own);
}
