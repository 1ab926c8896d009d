import { ownUserId } from '@/core/this-account';
import type { MessageEnvelope, MessageReaction } from '@/model/types/messages';
import { getLocalConversation } from '@/storage/conversations';
import {
  deleteMessageViews,
  getReactionsForMessages,
  isAsStored,
  messageRecordFromEnvelope,
  notifyLocalMessagesChanged,
  readStoredMessages,
  replaceReactionsForMessage,
  type StoredMessage,
  upsertMessages,
} from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import type { LocalMessageRecord, PendingOperation } from '@/storage/types';
import { useChannelViewsStore } from '@/store/channel-views-store';
import { useFeedFlagsStore } from '@/store/feed-flags-store';
import { createDevLogger } from '@/tools/dev-logger';
import { ensureDecodedViews } from '../decode';
import { refreshPreviewAfterEdit } from '../preview-fields';
import type { DecodeResult } from '../types';

/** Takes messages of the server into the device's database. */

const log = createDevLogger('message-store');

/** Gives what envelopes carry beside their messages to the stores that show it, and answers the records to keep. */
export function takeInEnvelopes(envelopes: MessageEnvelope[]): LocalMessageRecord[] {
  useChannelViewsStore.getState().recordFromEnvelopes(envelopes);
  const { setFlag } = useFeedFlagsStore.getState();
  for (const { id, feedAt } of envelopes) {
    if (feedAt !== undefined) setFlag(id, Boolean(feedAt));
  }
  return envelopes.map(messageRecordFromEnvelope);
}

/**
 * A page from the server may be older than what the user did since: a message he deleted stays deleted, one
 * he edited keeps his words, as long as the server has not heard of it.
 */
function keepUnsentChanges(
  record: LocalMessageRecord,
  stored: StoredMessage | undefined,
  waiting: PendingOperation[],
): LocalMessageRecord {
  if (!stored || record.deletedAt) return record;
  const waits = (kind: PendingOperation['kind']) =>
    waiting.some((operation) => operation.kind === kind && operation.targetId === record.messageId);
  if (stored.deletedAt && waits('message_delete')) {
    return { ...record, ciphertext: null, deletedAt: stored.deletedAt };
  }
  return waits('message_edit')
    ? { ...record, ciphertext: stored.ciphertext, editedAt: stored.editedAt }
    : record;
}

/** Takes over what the server has of messages, known ones included, and opens those anew that were edited since. */
export async function mergeMessages(records: LocalMessageRecord[]): Promise<void> {
  if (records.length === 0) return;
  const userId = ownUserId();
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const waiting = stored.size > 0 ? await listPendingOperations() : [];
  const current = records.map((record) => keepUnsentChanges(record, stored.get(record.messageId), waiting));
  const edited = current.filter((record) => {
    const before = stored.get(record.messageId);
    if (!before || record.deletedAt) return false;
    if (record.cryptoFormat === 'DIRECT_RATCHET_V1' && record.senderId === userId) return false;
    return before.ciphertext !== record.ciphertext; // also after a change that the server has refused
  });
  const changed = current.filter((record) => !isAsStored(record, stored.get(record.messageId)));
  await upsertMessages(changed);
  notifyLocalMessagesChanged({ messageIds: changed.map(({ messageId }) => messageId) }); // upserting names only the chats
  if (edited.length === 0) return;
  try {
    await deleteMessageViews(edited.map((record) => record.messageId));
    const conversation = await getLocalConversation(edited[0]!.conversationId);
    const results = await ensureDecodedViews(edited, conversation?.type ?? 'direct', userId);
    for (const { conversationId, messageId } of edited) {
      const { renderText, decodeStatus } = results.get(messageId)!;
      await refreshPreviewAfterEdit(conversationId, messageId, renderText, decodeStatus);
    }
  } catch (error) {
    // The new texts are opened when the chat is next shown.
    log('edited messages not decoded', { error });
  }
}

const reactionKeys = (reactions: MessageReaction[]) =>
  reactions.map((reaction) => `${reaction.userId} ${reaction.attachmentId ?? ''} ${reaction.emoji}`).sort();

/** The user's own reactions and votes as he last set them, while the server has not heard of it. */
export function withUnsentReactions(
  messageId: string,
  reactions: MessageReaction[],
  userId: string | null,
  waiting: PendingOperation[],
): MessageReaction[] {
  if (!userId) return reactions;
  let current = reactions;
  for (const { kind, targetId, payload } of waiting) {
    if (targetId !== messageId || (kind !== 'reaction_set' && kind !== 'reaction_clear')) continue;
    const { emoji, attachmentId = null } = (payload ?? {}) as Partial<MessageReaction>;
    const isSame = (one: MessageReaction) =>
      one.userId === userId && (one.attachmentId ?? null) === attachmentId;
    current = current.filter((one) => !isSame(one));
    if (kind === 'reaction_set' && emoji)
      current.push({ userId, emoji, ...(attachmentId && { attachmentId }) });
  }
  return current;
}

/** Makes the reactions of the envelopes the stored ones; messages whose reactions are the same are left alone. */
export async function persistReactions(envelopes: MessageEnvelope[]): Promise<void> {
  if (envelopes.length === 0) return;
  const userId = ownUserId();
  const [stored, waiting] = await Promise.all([
    getReactionsForMessages(envelopes.map((envelope) => envelope.id)),
    listPendingOperations(),
  ]);
  await Promise.all(
    envelopes.map(async ({ id, reactions = [] }) => {
      const next = withUnsentReactions(id, reactions ?? [], userId, waiting);
      const before = reactionKeys(stored.get(id) ?? []);
      const after = reactionKeys(next);
      if (before.length === after.length && before.every((key, index) => key === after[index])) return;
      await replaceReactionsForMessage(id, next);
    }),
  );
}

/** Stores a page of messages whole: records, reactions and texts. Answers the records. */
export async function storeEnvelopes(
  envelopes: MessageEnvelope[],
  conversationType: string | null,
): Promise<{ records: LocalMessageRecord[]; results: Map<string, DecodeResult> }> {
  const records = takeInEnvelopes(envelopes);
  await mergeMessages(records);
  await persistReactions(envelopes);
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const current = records.map((record) => stored.get(record.messageId) ?? record);
  const results = await ensureDecodedViews(current, conversationType, ownUserId());
  return { records: current, results };
}
