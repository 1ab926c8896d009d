import { accountGuard, ownUserId } from '@/core/this-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { type BeforeArrival, keepArrival, readBeforeArrival, type StoredMessage } from '@/storage/messages';
import type { LocalConversationRecord, LocalMessageRecord, PendingOutgoingMessage } from '@/storage/types';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { ensureDecodedViews, openArrivals, viewOf } from '../decode';
import { touchOf, touchPreview } from '../preview-fields';
import { bySequenceAscending } from '../timeline/chain';
import { inTurn } from '../timeline/timelines';
import type { DecodeResult } from '../types';
import { showArrived } from './show-arrived';
import { persistReactions, takeInEnvelopes } from './stored-messages';

/** Messages of one chat that have arrived from the server. */
export interface TakenOver {
  /** Null for chats that are in no list, such as comments. */
  conversation: LocalConversationRecord | null;
  /** New on this device, oldest first. */
  fresh: LocalMessageRecord[];
  /** The stored versions of the others. */
  known: Map<string, StoredMessage>;
  results: Map<string, DecodeResult>;
}

const inArrivalOrder = createKeyedQueue();

const newestOf = (records: LocalMessageRecord[]) => records.findLast((record) => !record.deletedAt);

/**
 * Decrypts and stores the messages that are new here. One message may arrive over several paths at the same
 * time; only one of them finds it new. With `live`, messages are shown as soon as their texts are decrypted,
 * before anything is written.
 */
export async function takeOver(
  conversationId: string,
  envelopes: MessageEnvelope[],
  { live = false } = {},
): Promise<TakenOver> {
  const userId = ownUserId();
  const checkAccount = accountGuard();
  const taken = await inArrivalOrder(conversationId, async () => {
    checkAccount(); // this may have waited for the keys of other messages
    const before = await readBeforeArrival(conversationId, envelopes);
    const arrived = new Map(
      envelopes.filter(({ id }) => !before.messages.has(id)).map((told) => [told.id, told]),
    );
    const fresh = takeInEnvelopes([...arrived.values()]).sort(bySequenceAscending);
    const results = await open(fresh, before, userId);
    const now = { conversation: before.chat, fresh, known: before.messages, results };
    if (fresh.length === 0) return now;
    const newest = newestOf(fresh);
    const arrival = {
      messages: fresh,
      views: fresh.flatMap((record) => {
        const result = results.get(record.messageId);
        return result && !record.deletedAt ? [viewOf(record, result)] : [];
      }),
      delivered: fresh.flatMap((record) => ownUnsent(record, before, userId)?.localPendingId ?? []),
      touch: newest ? touchOf(newest, results.get(newest.messageId)) : null,
    };
    await inTurn(conversationId, () => {
      checkAccount();
      if (live && results.size === fresh.length) showArrived(conversationId, fresh, results, envelopes);
      return keepArrival(arrival);
    });
    await persistReactions([...arrived.values()].filter((envelope) => envelope.reactions?.length));
    return now;
  });
  const unopened = taken.fresh.filter((record) => !taken.results.has(record.messageId));
  if (unopened.length > 0) {
    const late = await ensureDecodedViews(unopened, taken.conversation?.type ?? 'direct', userId);
    for (const [messageId, result] of late) taken.results.set(messageId, result);
    const newest = newestOf(taken.fresh);
    if (newest) await touchPreview(newest, taken.results.get(newest.messageId));
    if (live) {
      const { fresh, results } = taken;
      await inTurn(conversationId, async () => showArrived(conversationId, fresh, results, envelopes));
    }
  }
  return taken;
}

const ownUnsent = (
  { senderId, clientMessageId }: LocalMessageRecord,
  { unsent }: BeforeArrival,
  userId: string | null,
): PendingOutgoingMessage | undefined =>
  senderId !== null && senderId === userId ? unsent.get(clientMessageId) : undefined;

/** Decrypts new messages, except those sent from this device, which knows their texts. */
async function open(
  fresh: LocalMessageRecord[],
  before: BeforeArrival,
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const written = new Map<string, DecodeResult>();
  for (const record of fresh) {
    const pending = ownUnsent(record, before, userId);
    const renderText =
      pending && (pending.contentText ?? (pending.attachments.length === 0 ? pending.draftText : null));
    if (typeof renderText === 'string' && !record.deletedAt) {
      written.set(record.messageId, { renderText, decodeStatus: 'decoded' });
    }
  }
  const others = fresh.filter((record) => !written.has(record.messageId));
  const opened = await openArrivals(others, before.views, before.chat?.type ?? 'direct', userId);
  return new Map([...written, ...opened]);
}
