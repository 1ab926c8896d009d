/** Stores messages from the server in the device's database. */
import { ownUserId } from '@/core/current-account';
import type { MessageEnvelope, MessageReaction } from '@/model/types/messages';
import { getLocalConversation } from '@/storage/conversations';
import {
  getReactionsForMessages,
  isAsStored,
  messageRecordFromEnvelope,
  notifyLocalMessagesChanged,
  readStoredMessages,
  replaceReactionsForMessage,
  rewriteMessages,
  type StoredMessage,
  upsertMessages,
} from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import type { LocalMessageRecord, PendingOperation } from '@/storage/types';
import { useChannelViewsStore } from '@/store/channel-views-store';
import { useFeedFlagsStore } from '@/store/feed-flags-store';
import { createDevLogger } from '@/tools/dev-logger';
import { deletionRewrite, ensureDecodedViews } from '../decode';
import { refreshPreviewAfterEdit } from '../preview-fields';
import type { DecodeResult } from '../types';

const log = createDevLogger('message-store');

/**
 * Passes the additional data in envelopes to the stores that display it, and returns the records to store.
 */
export function importEnvelopes(envelopes: MessageEnvelope[]): LocalMessageRecord[] {
  useChannelViewsStore.getState().recordFromEnvelopes(envelopes);
  const { setFlag } = useFeedFlagsStore.getState();
  for (const { id, feedAt } of envelopes) {
    if (feedAt !== undefined) setFlag(id, Boolean(feedAt));
  }
  return envelopes.map(messageRecordFromEnvelope);
}

/**
 * Keeps the user's changes that the server has not received yet, because a page from it may be older: a
 * deleted message stays deleted, and an edited one keeps its text.
 */
function preserveUnsentChanges(
  record: LocalMessageRecord,
  stored: StoredMessage | undefined,
  pending: PendingOperation[],
): LocalMessageRecord {
  if (!stored || record.deletedAt) return record;
  const isPending = (kind: PendingOperation['kind']) =>
    pending.some((operation) => operation.kind === kind && operation.targetId === record.messageId);
  if (stored.deletedAt && isPending('message_delete')) {
    return { ...record, ciphertext: null, deletedAt: stored.deletedAt };
  }
  return isPending('message_edit')
    ? { ...record, ciphertext: stored.ciphertext, editedAt: stored.editedAt }
    : record;
}

/**
 * Stores the server's version of messages, including known ones, and decrypts those again that were edited
 * since.
 */
export async function mergeMessages(records: LocalMessageRecord[]): Promise<void> {
  if (records.length === 0) return;
  const userId = ownUserId();
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const pending = stored.size > 0 ? await listPendingOperations() : [];
  const current = records.map((record) =>
    preserveUnsentChanges(record, stored.get(record.messageId), pending),
  );
  const edited = current.filter((record) => {
    const storedMessage = stored.get(record.messageId);
    if (!storedMessage || record.deletedAt) return false;
    // A device cannot decrypt what it sent in this format.
    if (record.cryptoFormat === 'DIRECT_RATCHET_V1' && record.senderId === userId) return false;
    // A refused edit restores the old text, with an old `editedAt`.
    return storedMessage.ciphertext !== record.ciphertext;
  });
  const deleted = current.filter(
    ({ messageId, deletedAt }) => deletedAt && stored.get(messageId)?.deletedAt === null,
  );
  // With their texts, which would otherwise stay on the device.
  await rewriteMessages(deleted.map((record) => deletionRewrite(record, record.deletedAt!)));
  const changed = current.filter((record) => !isAsStored(record, stored.get(record.messageId)));
  await upsertMessages(
    changed,
    edited.map((record) => record.messageId),
  );
  // Needed because `upsertMessages` reports only the chats.
  notifyLocalMessagesChanged({ messageIds: changed.map(({ messageId }) => messageId) });
  if (edited.length === 0) return;
  try {
    const conversation = await getLocalConversation(edited[0]!.conversationId);
    const results = await ensureDecodedViews(edited, conversation?.type ?? 'direct', userId);
    for (const { conversationId, messageId } of edited) {
      const { renderText, decodeStatus } = results.get(messageId)!;
      await refreshPreviewAfterEdit(conversationId, messageId, renderText, decodeStatus);
    }
  } catch (error) {
    // The new texts are decrypted when the chat is next displayed.
    log('decoding edited messages failed', { error });
  }
}

const reactionKeys = (reactions: MessageReaction[]) =>
  reactions.map((reaction) => `${reaction.userId} ${reaction.attachmentId ?? ''} ${reaction.emoji}`).sort();

/**
 * Returns the reactions with the user's own reactions and votes as last set, as long as the server has not
 * received them.
 */
export function withUnsentReactions(
  messageId: string,
  reactions: MessageReaction[],
  userId: string | null,
  pending: PendingOperation[],
): MessageReaction[] {
  if (!userId) return reactions;
  let current = reactions;
  for (const { kind, targetId, payload } of pending) {
    if (targetId !== messageId || (kind !== 'reaction_set' && kind !== 'reaction_clear')) continue;
    const { emoji, attachmentId = null } = (payload ?? {}) as Partial<MessageReaction>;
    const isSame = (reaction: MessageReaction) =>
      reaction.userId === userId && (reaction.attachmentId ?? null) === attachmentId;
    current = current.filter((reaction) => !isSame(reaction));
    if (kind === 'reaction_set' && emoji)
      current.push({ userId, emoji, ...(attachmentId && { attachmentId }) });
  }
  return current;
}

/** Stores the reactions of the envelopes. Messages whose reactions are unchanged are left alone. */
export async function persistReactions(envelopes: MessageEnvelope[]): Promise<void> {
  if (envelopes.length === 0) return;
  const userId = ownUserId();
  const [stored, pending] = await Promise.all([
    getReactionsForMessages(envelopes.map((envelope) => envelope.id)),
    listPendingOperations(),
  ]);
  await Promise.all(
    envelopes.map(async ({ id, reactions }) => {
      const newReactions = withUnsentReactions(id, reactions ?? [], userId, pending);
      const storedKeys = reactionKeys(stored.get(id) ?? []);
      const newKeys = reactionKeys(newReactions);
      const isUnchanged =
        storedKeys.length === newKeys.length && storedKeys.every((key, index) => key === newKeys[index]);
      if (!isUnchanged) await replaceReactionsForMessage(id, newReactions);
    }),
  );
}

/**
 * Stores the server's version of messages with their reactions. These come first: if the app closed in between,
 * the messages would stay without them, because stored messages are only fetched again once they change.
 */
export async function mergeEnvelopes(envelopes: MessageEnvelope[]): Promise<LocalMessageRecord[]> {
  const records = importEnvelopes(envelopes);
  await persistReactions(envelopes);
  await mergeMessages(records);
  return records;
}

/** Stores a complete page of messages: records, reactions and texts. Returns the records with their texts. */
export async function storeEnvelopes(
  envelopes: MessageEnvelope[],
  conversationType: string | null,
): Promise<{ records: LocalMessageRecord[]; results: Map<string, DecodeResult> }> {
  const records = await mergeEnvelopes(envelopes);
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const current = records.map((record) => stored.get(record.messageId) ?? record);
  const results = await ensureDecodedViews(current, conversationType, ownUserId());
  return { records: current, results };
}
