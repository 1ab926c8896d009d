import { createAccountGuard, ownUserId } from '@/core/current-account';
import type { MessageEnvelope } from '@/model/types/messages';
import {
  type ExistingRecords,
  readExistingRecords,
  type StoredMessage,
  storeArrivedMessages,
} from '@/storage/messages';
import type { LocalConversationRecord, LocalMessageRecord, PendingOutgoingMessage } from '@/storage/types';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { decryptNewMessages, ensureDecodedViews, isChained, viewOf } from '../decode';
import { advancePreview, previewFromMessage } from '../preview-fields';
import { bySequenceAscending } from '../timeline/chain';
import { inTimelineOrder } from '../timeline/timelines';
import type { DecodeResult } from '../types';
import { showNewMessages } from './show-new-messages';
import { importEnvelopes, persistReactions } from './stored-messages';

/** Messages of one chat that have arrived from the server. */
export interface StoredArrivals {
  /** Null for chats that are in no list, such as comments. */
  conversation: LocalConversationRecord | null;
  /** New on this device, oldest first. */
  newMessages: LocalMessageRecord[];
  /** Those that the device already had, by message id. */
  alreadyStored: Map<string, StoredMessage>;
  results: Map<string, DecodeResult>;
}

const inArrivalOrder = createKeyedQueue();

const findNewestUndeleted = (records: LocalMessageRecord[]) =>
  records.findLast((record) => !record.deletedAt);

/**
 * Decrypts and stores the messages that are new here. One message may arrive over several paths at the same
 * time; only one of them finds it new. With `live`, messages are shown as soon as their texts are decrypted,
 * before anything is written.
 */
export async function storeArrivals(
  conversationId: string,
  envelopes: MessageEnvelope[],
  { live = false } = {},
): Promise<StoredArrivals> {
  const userId = ownUserId();
  const checkAccount = createAccountGuard();
  const arrivals = await inArrivalOrder(conversationId, async () => {
    checkAccount(); // this may have waited for the keys of other messages
    const existing = await readExistingRecords(conversationId, envelopes);
    const newEnvelopes = new Map(
      envelopes.filter(({ id }) => !existing.messages.has(id)).map((envelope) => [envelope.id, envelope]),
    );
    const newMessages = importEnvelopes([...newEnvelopes.values()]).sort(bySequenceAscending);
    const results = await decryptArrivals(newMessages, existing, userId);
    const stored = { conversation: existing.chat, newMessages, alreadyStored: existing.messages, results };
    if (newMessages.length === 0) return stored;
    const newest = findNewestUndeleted(newMessages);
    const batch = {
      messages: newMessages,
      views: newMessages.flatMap((record) => {
        const result = results.get(record.messageId);
        return result && !record.deletedAt ? [viewOf(record, result)] : [];
      }),
      delivered: newMessages.flatMap(
        (record) => findOwnPending(record, existing, userId)?.localPendingId ?? [],
      ),
      preview: newest ? previewFromMessage(newest, results.get(newest.messageId)) : null,
    };
    await inTimelineOrder(conversationId, () => {
      checkAccount();
      if (live && results.size === newMessages.length)
        showNewMessages(conversationId, newMessages, results, envelopes);
      return storeArrivedMessages(batch);
    });
    await persistReactions([...newEnvelopes.values()].filter((envelope) => envelope.reactions?.length));
    return stored;
  });
  const undecrypted = arrivals.newMessages.filter((record) => !arrivals.results.has(record.messageId));
  if (undecrypted.length > 0) {
    const lateResults = await ensureDecodedViews(
      undecrypted,
      arrivals.conversation?.type ?? 'direct',
      userId,
    );
    for (const [messageId, result] of lateResults) arrivals.results.set(messageId, result);
    const newest = findNewestUndeleted(arrivals.newMessages);
    if (newest) await advancePreview(newest, arrivals.results.get(newest.messageId));
    if (live) {
      const { newMessages, results } = arrivals;
      await inTimelineOrder(conversationId, async () =>
        showNewMessages(conversationId, newMessages, results, envelopes),
      );
    }
  }
  return arrivals;
}

const findOwnPending = (
  { senderId, clientMessageId }: LocalMessageRecord,
  { unsent }: ExistingRecords,
  userId: string | null,
): PendingOutgoingMessage | undefined =>
  senderId !== null && senderId === userId ? unsent.get(clientMessageId) : undefined;

/** Only another device can edit a message that this one still counts as unsent. */
const isEditedElsewhere = (record: LocalMessageRecord) => Boolean(record.editedAt) && !isChained(record);

/** Decrypts new messages, except those sent from this device, which knows their texts. */
async function decryptArrivals(
  newMessages: LocalMessageRecord[],
  existing: ExistingRecords,
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const ownResults = new Map<string, DecodeResult>();
  for (const record of newMessages) {
    const pending = findOwnPending(record, existing, userId);
    if (!pending || record.deletedAt || isEditedElsewhere(record)) continue;
    // The draft text does not include the files.
    const renderText = pending.contentText ?? (pending.attachments.length === 0 ? pending.draftText : null);
    if (renderText !== null) ownResults.set(record.messageId, { renderText, decodeStatus: 'decoded' });
  }
  const others = newMessages.filter((record) => !ownResults.has(record.messageId));
  const decrypted = await decryptNewMessages(others, existing.views, existing.chat?.type ?? 'direct', userId);
  return new Map([...ownResults, ...decrypted]);
}
