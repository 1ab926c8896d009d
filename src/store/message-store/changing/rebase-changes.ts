import { getMessage } from '@/api/messages-api';
import { serverNow } from '@/core/clock';
import { ownUserId } from '@/core/current-account';
import { contextOfRecord } from '@/messaging/chat-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import { buildEditedContent } from '@/model/contents/edited-content';
import { parseAttachmentMessage } from '@/model/message-content';
import { isVoteKey } from '@/model/poll-results';
import { mergeChecklistEdits } from '@/model/rich-text-lists';
import type { MessageEnvelope } from '@/model/types/messages';
import { ApiError } from '@/session/api-client';
import { getLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { messageRecordFromEnvelope } from '@/storage/messages';
import type { PendingOperation } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';
import { decryptEnvelope } from '../decode';
import { encryptContent, type KnownContent } from './edits';
import { showServerVersion } from './rejected-changes';

const log = createDevLogger('message-store');

type Payload = PendingOperation['payload'];

/**
 * Returns what is left to send of a change that had to wait. The change was made to the message as this
 * device knew it; what another device has changed since is kept. If nothing is left, this fails as if the
 * server had refused the change.
 */
export async function rebaseChange(change: PendingOperation): Promise<Payload> {
  const { kind, conversationId, targetId, payload } = change;
  const isVote = kind === 'reaction_set' && isVoteKey(String(payload?.attachmentId));
  if (!targetId || !(isVote || kind === 'message_edit')) return payload;
  const message = await getMessage(conversationId, targetId);
  const remaining = isVote ? await rebaseVote(change, message) : await rebaseEdit(change, message);
  if (!remaining) throw new ApiError(409);
  return remaining;
}

/** Drops a vote if its poll allows only one answer and the user has already given another. */
async function rebaseVote({ payload }: PendingOperation, message: MessageEnvelope): Promise<Payload> {
  const hasOtherVote = message.reactions?.some(
    ({ userId, attachmentId }) =>
      userId === ownUserId() && isVoteKey(attachmentId) && attachmentId !== payload?.attachmentId,
  );
  const poll = hasOtherVote && (await decryptContent(message))?.poll;
  return poll && !poll.multiple ? null : payload;
}

/**
 * Merges an edit into the current version of the message. If both sides have changed the text, the newer one
 * wins.
 */
async function rebaseEdit(edit: PendingOperation, message: MessageEnvelope): Promise<Payload> {
  const { conversationId, payload, createdAt } = edit;
  const { files = [], texts = [] }: KnownContent = payload ?? {};
  const isTextKnown = message.ciphertext && texts.includes(message.ciphertext);
  if (isTextKnown) return payload; // no other device has edited the message
  const [original, own, current] = await Promise.all([
    texts[0] ? decryptContent(message, texts[0]) : null,
    decryptContent(message, String(payload?.ciphertext)),
    decryptContent(message),
  ]);
  const writtenAt = Date.parse(createdAt) - Date.now() + serverNow(); // by the server's clock
  const isOutdated = Date.parse(message.editedAt ?? '') > writtenAt;
  const conversation = await getLocalConversation(conversationId, getAccountDb());
  if (!conversation || !own || !current) return isOutdated ? null : payload;
  const [ownText, currentText] = [own.caption ?? '', current.caption ?? ''];
  const merged = original && mergeChecklistEdits(original.caption ?? '', ownText, currentText);
  const content = buildEditedContent(
    own.renderText,
    merged ?? (isOutdated ? currentText : ownText),
    mergeFiles(files, own.attachments, current.attachments),
  );
  if (content === current.renderText) return null;
  // The event of the merged edit may arrive before the response, and is then ignored: the edit still counts as
  // unsent.
  void showServerVersion(edit).catch((error) => log('loading a merged edit failed', { error }));
  const record = messageRecordFromEnvelope(message);
  return { ciphertext: await encryptContent(contextOfRecord(conversation), content, { record }) };
}

async function decryptContent(message: MessageEnvelope, ciphertext = message.ciphertext) {
  const record = { ...messageRecordFromEnvelope(message), ciphertext };
  const { renderText } = await decryptEnvelope(record, null);
  return renderText === null ? null : { renderText, ...parseAttachmentMessage(renderText) };
}

/** Returns the files that neither side has deleted, and those that either has added. */
function mergeFiles(originalIds: string[], own: MessageAttachment[], current: MessageAttachment[]) {
  const ownIds = own.map(({ attachmentId }) => attachmentId);
  const currentIds = current.map(({ attachmentId }) => attachmentId);
  const others = current.filter(({ attachmentId }) => !ownIds.includes(attachmentId));
  return [...own, ...others].filter(({ attachmentId: id }) => {
    const isNew = !originalIds.includes(id);
    return isNew || (ownIds.includes(id) && currentIds.includes(id));
  });
}
