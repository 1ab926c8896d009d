import { parseJson } from '@/crypto/encoding';
import { decodeIncomingEnvelope } from '@/crypto/message-envelopes';
import { createKeyedQueue } from '@/messaging/keyed-queue';
import { getMessageChanges, getMessages } from '@/messaging/messages-api';
import { getSystemNoticeText } from '@/messaging/people';
import type { MessageChangesPage, MessageEnvelope, MessageReaction, MessageRow } from '@/messaging/types';
import { startPacing } from '@/platform/pacing';
import { ApiError } from '@/session/api-client';
import { createDevLogger } from '@/session/dev-logger';
import { getLocalConversation } from '@/storage/conversations';
import {
  deleteMessageViews,
  getChangeRevision,
  replaceReactionsForMessage,
  setChangeRevision,
  upsertMessages as storeRecords,
} from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import type { LocalMessageRecord, MessageView, PendingOperation } from '@/storage/types';
import { useChannelViewsStore } from '@/store/channel-views-store';
import { useFeedFlagsStore } from '@/store/feed-flags-store';
import { forThisAccount, ownUserId, signInGuard } from '@/store/this-account';
import { bySequenceAscending, compareSequences, lowestSequence } from './chain';
import { GAP_FILL_MAX_PAGES, HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE } from './constants';
import { refreshPreviewAfterEdit } from './preview-fields';
import {
  readChainDesc,
  readChainLinks,
  readReactions,
  readStoredMessages,
  readViews,
  type StoredMessage,
  writeViews,
} from './queries';
import { contentFields, parseSystemNoticePayload } from './rows';
import type { DecodeResult, DecodeStatus, InternalActions, Slice } from './types';
import { rowsFromRecords } from './window';

const log = createDevLogger('message-store');

const CHANGES_PAGE_SIZE = 200;
const CHANGES_MAX_PAGES = 5;
/** Messages decoded under one turn of the chat's decode lock and written together. */
const DECODE_CHUNK = 20;

export const toCryptoConversationType = (type: string | null | undefined): 'direct' | 'group' =>
  type === 'direct' ? 'direct' : 'group';

const jsonOrNull = (value: unknown) =>
  value && (typeof value !== 'object' || Object.keys(value).length > 0) ? JSON.stringify(value) : null;

/** The record to store. What the envelope carries beside the message goes to the stores that show it. */
export function recordFromEnvelope(envelope: MessageEnvelope): LocalMessageRecord {
  if (typeof envelope.viewCount === 'number') {
    useChannelViewsStore.getState().recordFromEnvelopes([envelope]);
  }
  if (envelope.feedAt !== undefined) {
    useFeedFlagsStore.getState().setFlag(envelope.id, Boolean(envelope.feedAt));
  }
  return {
    messageId: envelope.id,
    conversationId: envelope.conversationId,
    sequence: envelope.sequence,
    prevSequence: envelope.prevSequence ?? null,
    senderId: envelope.senderId,
    senderDeviceId: envelope.senderDeviceId,
    clientMessageId: envelope.clientMessageId,
    contentKind: envelope.contentKind,
    cryptoFormat: envelope.cryptoFormat,
    keyVersion: envelope.keyVersion,
    messageHeader: jsonOrNull(envelope.messageHeader),
    ciphertext: envelope.ciphertext,
    attachmentCipherRefs: jsonOrNull(envelope.attachmentCipherRefs),
    systemNoticePayload: jsonOrNull(envelope.systemNoticePayload),
    deliveryState: envelope.deliveryState,
    replyToMessageId: envelope.replyToMessageId,
    forwardedFromSenderId: envelope.forwardedFromSenderId,
    threadId: envelope.threadId ?? null,
    viaBotUserId: envelope.viaBotUserId ?? null,
    viaBotKind: envelope.viaBotKind ?? null,
    groupStateVersionSnapshot: envelope.groupStateVersionSnapshot,
    createdAt: envelope.createdAt,
    editedAt: envelope.editedAt,
    deletedAt: envelope.deletedAt,
    expiresAt: envelope.expiresAt ?? null,
    discussionConversationId: envelope.discussionConversationId,
    discussionCommentCount: envelope.discussionCommentCount,
    discussionUnreadCount: envelope.discussionUnreadCount,
  };
}

/** Decodings of one chat run one after another, in the order they were asked for: old formats open only so. */
export const withRatchetLock = createKeyedQueue();

export interface DecodeInput {
  messageId: string;
  conversationId: string;
  senderId: string | null;
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string | null;
  /** An object or its JSON text. */
  messageHeader: unknown;
}

async function openEnvelope(input: DecodeInput, conversationType: string | null): Promise<DecodeResult> {
  const { messageHeader } = input;
  const result = await decodeIncomingEnvelope({
    conversationId: input.conversationId,
    conversationType: toCryptoConversationType(conversationType),
    senderId: input.senderId,
    senderDeviceId: input.senderDeviceId,
    cryptoFormat: input.cryptoFormat,
    ciphertext: input.ciphertext,
    messageHeader: typeof messageHeader === 'string' ? parseJson(messageHeader) : messageHeader,
  });
  return {
    renderText: result.status === 'decoded' ? (result.text ?? null) : null,
    decodeStatus: result.status,
  };
}

const isFinal = (view: MessageView | undefined): view is MessageView =>
  view !== undefined && view.decodeStatus !== 'pending';

const resultOf = (view: MessageView): DecodeResult => ({
  renderText: view.renderText,
  decodeStatus: view.decodeStatus as DecodeStatus,
});

export const viewOf = (
  message: { messageId: string; conversationId: string },
  result: DecodeResult,
  decodedAt = new Date().toISOString(),
): MessageView => ({
  messageId: message.messageId,
  conversationId: message.conversationId,
  ...result,
  decodedAt,
});

async function decodeChunk(
  inputs: DecodeInput[],
  conversationType: string | null,
  results: Map<string, DecodeResult>,
  pause: () => Promise<void>,
): Promise<void> {
  const checkSignIn = signInGuard();
  const stored = await readViews(inputs.map((input) => input.messageId));
  let unwritten: MessageView[] = [];
  for (const input of inputs) {
    const known = stored.get(input.messageId);
    if (isFinal(known)) {
      results.set(input.messageId, resultOf(known));
      continue;
    }
    const result = await openEnvelope(input, conversationType);
    checkSignIn(); // fetching a key takes a while
    results.set(input.messageId, result);
    unwritten.push(viewOf(input, result));
    // A ratchet opens a message once; its text must not wait for the others.
    if (input.cryptoFormat === 'DIRECT_RATCHET_V1') {
      await writeViews(unwritten);
      unwritten = [];
    }
    await pause();
  }
  await writeViews(unwritten);
}

async function decodeAll(
  inputs: DecodeInput[],
  conversationType: string | null,
  results: Map<string, DecodeResult>,
): Promise<void> {
  const pause = startPacing();
  for (let start = 0; start < inputs.length; start += DECODE_CHUNK) {
    const chunk = inputs.slice(start, start + DECODE_CHUNK);
    await withRatchetLock(chunk[0]!.conversationId, () =>
      decodeChunk(chunk, conversationType, results, pause),
    );
  }
}

/** Opens a message once; afterwards its stored text answers. */
export async function decodeAndCacheMessage(
  input: DecodeInput,
  conversationType: string | null,
): Promise<DecodeResult> {
  const results = new Map<string, DecodeResult>();
  await decodeAll([input], conversationType, results);
  return results.get(input.messageId)!;
}

export function decodeFeedEnvelope(
  envelope: Pick<
    MessageEnvelope,
    'id' | 'conversationId' | 'senderId' | 'senderDeviceId' | 'cryptoFormat' | 'ciphertext' | 'messageHeader'
  >,
  conversationType: string,
): Promise<DecodeResult> {
  return decodeAndCacheMessage({ ...envelope, messageId: envelope.id }, conversationType);
}

/** Whether a message that could not be read may be readable by now. */
function deservesRetry(record: LocalMessageRecord, view: MessageView, userId: string | null): boolean {
  if (record.cryptoFormat === 'KEY_V2') return view.decodeStatus === 'missing_session';
  return (
    record.cryptoFormat === 'DIRECT_RATCHET_V1' &&
    record.senderId !== userId &&
    (view.decodeStatus === 'failed' || view.decodeStatus === 'missing_session')
  );
}

/** The texts of all given messages of one chat; opens those that have none yet, oldest first. */
export async function ensureDecodedViews(
  records: LocalMessageRecord[],
  conversationType: string | null,
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const results = new Map<string, DecodeResult>();
  if (records.length === 0) return results;
  const ordered = records.slice().sort(bySequenceAscending);
  const views = await readViews(ordered.map((record) => record.messageId));
  const retried = ordered
    .filter((record) => {
      const view = views.get(record.messageId);
      return view !== undefined && !record.deletedAt && deservesRetry(record, view, userId);
    })
    .map((record) => record.messageId);
  if (retried.length > 0) await deleteMessageViews(retried);
  for (const messageId of retried) views.delete(messageId);

  const unread: DecodeInput[] = [];
  const known: MessageView[] = [];
  for (const record of ordered) {
    const view = views.get(record.messageId);
    if (record.deletedAt) {
      results.set(record.messageId, { renderText: null, decodeStatus: 'tombstoned' });
    } else if (isFinal(view)) {
      results.set(record.messageId, resultOf(view));
    } else if (record.contentKind === 'SYSTEM_NOTICE') {
      const renderText = getSystemNoticeText(parseSystemNoticePayload(record) ?? { type: '' });
      results.set(record.messageId, { renderText, decodeStatus: 'decoded' });
      known.push(viewOf(record, results.get(record.messageId)!));
    } else if (record.cryptoFormat === 'DIRECT_RATCHET_V1' && record.senderId === userId) {
      // A device cannot open what it sent in this format.
      results.set(record.messageId, { renderText: null, decodeStatus: 'failed' });
      known.push(viewOf(record, results.get(record.messageId)!));
    } else {
      unread.push(record);
    }
  }
  await writeViews(known);
  await decodeAll(unread, conversationType, results);
  return results;
}

/** Deletions the user has asked for and the server has not confirmed. */
export const deletionsUnderWay = new Set<string>();
/** Messages whose new words are on their way to the server, with the time of the latest edit. */
export const editsUnderWay = new Map<string, string>();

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
  if (stored.deletedAt && (deletionsUnderWay.has(record.messageId) || waits('message_delete'))) {
    return { ...record, ciphertext: null, deletedAt: stored.deletedAt };
  }
  return editsUnderWay.has(record.messageId) || waits('message_edit')
    ? { ...record, ciphertext: stored.ciphertext, editedAt: stored.editedAt }
    : record;
}

/** Stores messages and opens those anew that were edited since; answers what was stored before. */
export async function upsertMessages(records: LocalMessageRecord[]): Promise<Map<string, StoredMessage>> {
  if (records.length === 0) return new Map();
  const userId = ownUserId();
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const waiting = stored.size > 0 ? await listPendingOperations() : [];
  const current = records.map((record) => keepUnsentChanges(record, stored.get(record.messageId), waiting));
  const edited = current.filter((record) => {
    const before = stored.get(record.messageId);
    if (!before || !record.editedAt || record.deletedAt) return false;
    if (record.cryptoFormat === 'DIRECT_RATCHET_V1' && record.senderId === userId) return false;
    return before.editedAt !== record.editedAt && before.ciphertext !== record.ciphertext;
  });
  await storeRecords(current);
  if (edited.length > 0) {
    try {
      await deleteMessageViews(edited.map((record) => record.messageId));
      const conversation = await getLocalConversation(edited[0]!.conversationId);
      const results = await ensureDecodedViews(edited, conversation?.type ?? 'direct', userId);
      for (const record of edited) {
        const result = results.get(record.messageId)!;
        await refreshPreviewAfterEdit(
          record.conversationId,
          record.messageId,
          result.renderText,
          result.decodeStatus,
        );
      }
    } catch (error) {
      // The new texts are opened when the chat is next shown.
      log('edited messages not decoded', { error });
    }
  }
  return stored;
}

const reactionKeys = (reactions: MessageReaction[]) =>
  reactions.map((reaction) => `${reaction.userId} ${reaction.attachmentId ?? ''} ${reaction.emoji}`).sort();

/** The user's own reaction as he last set it, while the server has not heard of it. */
function withUnsentReaction(
  messageId: string,
  reactions: MessageReaction[],
  userId: string | null,
  waiting: PendingOperation[],
): MessageReaction[] {
  const change = waiting.find(
    ({ kind, targetId }) => targetId === messageId && (kind === 'reaction_set' || kind === 'reaction_clear'),
  );
  if (!change || !userId) return reactions;
  const others = reactions.filter((reaction) => reaction.userId !== userId || reaction.attachmentId);
  const emoji = (change.payload as { emoji?: string } | null)?.emoji;
  return change.kind === 'reaction_set' && emoji ? [...others, { userId, emoji }] : others;
}

/** Makes the reactions of the envelopes the stored ones; messages whose reactions are the same are left alone. */
export async function persistReactions(envelopes: MessageEnvelope[]): Promise<void> {
  if (envelopes.length === 0) return;
  const userId = ownUserId();
  const [stored, waiting] = await Promise.all([
    readReactions(envelopes.map((envelope) => envelope.id)),
    listPendingOperations(),
  ]);
  await Promise.all(
    envelopes.map(async ({ id, reactions = [] }) => {
      const next = withUnsentReaction(id, reactions ?? [], userId, waiting);
      const before = reactionKeys(stored.get(id) ?? []);
      const after = reactionKeys(next);
      if (before.length === after.length && before.every((key, index) => key === after[index])) return;
      await replaceReactionsForMessage(id, next);
    }),
  );
}

const inArrivalOrder = createKeyedQueue();

/**
 * Stores those messages of one chat that are new here, and answers them with what was known of the others.
 * One message may come on several ways at the same moment; only one of them finds it new.
 */
export function storeArrivals(
  conversationId: string,
  envelopes: MessageEnvelope[],
): Promise<{ fresh: LocalMessageRecord[]; known: Map<string, StoredMessage> }> {
  return inArrivalOrder(conversationId, async () => {
    const known = await readStoredMessages(envelopes.map((envelope) => envelope.id));
    const arrived = envelopes.filter((envelope) => !known.has(envelope.id));
    const fresh = arrived.map(recordFromEnvelope);
    await storeRecords(fresh);
    await persistReactions(arrived.filter((envelope) => envelope.reactions?.length));
    return { fresh, known };
  });
}

/** Stores a page of messages whole: records, reactions and texts. Answers the records. */
export async function storeEnvelopes(
  envelopes: MessageEnvelope[],
  conversationType: string | null,
): Promise<{ records: LocalMessageRecord[]; results: Map<string, DecodeResult> }> {
  const records = envelopes.map(recordFromEnvelope);
  await upsertMessages(records);
  await persistReactions(envelopes);
  const stored = await readStoredMessages(records.map((record) => record.messageId));
  const current = records.map((record) => stored.get(record.messageId) ?? record);
  const results = await ensureDecodedViews(current, conversationType, ownUserId());
  return { records: current, results };
}

const changesRunning = new Set<string>();
/** Old servers have no change feed; one refusal ends the asking. */
let changesSupported = true;

const awaitsKey = (status: DecodeStatus) => status === 'missing_session' || status === 'pending';

const idsAwaitingKey = (rows: MessageRow[]) =>
  rows.flatMap((row) =>
    row.messageId && !row.isDeleted && awaitsKey(row.decodeStatus) ? [row.messageId] : [],
  );

type DecodeSlice = Pick<
  InternalActions,
  'applyMessageChanges' | 'syncMessageChanges' | 'redecodeAwaitingKey'
>;

export const createDecodeSlice: Slice<DecodeSlice> = (_set, get) => {
  /**
   * The newest page was fetched just now. What came before, while nobody had opened the chat, may have changed when
   * the device could not hear of it.
   */
  async function renewOlderMessages(conversationId: string): Promise<void> {
    const stored = await readChainLinks(conversationId, -1);
    const oldest = stored.at(-1)?.sequence;
    let edge = stored[HISTORY_PAGE_SIZE - 1]?.sequence;
    for (let page = 0; page < GAP_FILL_MAX_PAGES; page++) {
      if (!edge || !oldest || compareSequences(edge, oldest) <= 0) return;
      const query = { beforeSequence: edge, limit: HISTORY_PAGE_MAX };
      const { messages } = await forThisAccount(getMessages(conversationId, query));
      await get().applyMessageChanges(conversationId, messages);
      edge = lowestSequence(messages.map((message) => message.sequence)) ?? undefined;
    }
  }

  return {
    async applyMessageChanges(conversationId, envelopes) {
      const stored = await readStoredMessages(envelopes.map((envelope) => envelope.id));
      const known = envelopes.filter((envelope) => stored.has(envelope.id));
      if (known.length === 0) return;
      for (const { id: messageId, deletedAt, editedAt, ciphertext } of known) {
        const before = stored.get(messageId)!;
        if (deletedAt) {
          if (!before.deletedAt) await get().handleIncomingDeleted({ conversationId, messageId, deletedAt });
        } else if (ciphertext && editedAt && editedAt !== before.editedAt) {
          await get().handleIncomingEdited({ conversationId, messageId, ciphertext, editedAt });
        }
      }
      await upsertMessages(known.map(recordFromEnvelope));
      await persistReactions(known);
      // A page may have stored a change before, further up than the rows that were read anew.
      const current = [...(await readStoredMessages(known.map((envelope) => envelope.id))).values()];
      const rows = new Map(
        (await rowsFromRecords(current, ownUserId())).map((row) => [row.key, row] as const),
      );
      get().updateRows(conversationId, (row) => {
        const next = rows.get(row.key);
        return next && next.decodeStatus !== 'pending' ? next : row;
      });
    },

    async syncMessageChanges(conversationId) {
      if (!changesSupported || changesRunning.has(conversationId)) return;
      changesRunning.add(conversationId);
      try {
        const baseline = await getChangeRevision(conversationId);
        if (baseline === null) {
          const { revision } = await forThisAccount(getMessageChanges(conversationId, {}));
          await renewOlderMessages(conversationId);
          await setChangeRevision(conversationId, revision);
          return;
        }
        // Also of what came live: changes the server leaves out now are not told again.
        const upToSequence = (await readChainDesc(conversationId, null, 1))[0]?.sequence;
        let since = baseline;
        for (let page = 0; page < CHANGES_MAX_PAGES; page++) {
          const changes: MessageChangesPage = await forThisAccount(
            getMessageChanges(conversationId, { since, upToSequence, limit: CHANGES_PAGE_SIZE }),
          );
          if (!changes.reset) await get().applyMessageChanges(conversationId, changes.messages);
          await setChangeRevision(conversationId, changes.revision);
          since = changes.revision;
          if (changes.reset || !changes.hasMore) return;
        }
      } catch (error) {
        if (error instanceof ApiError && error.status === 404) changesSupported = false;
        log('syncMessageChanges failed (non-fatal)', { conversationId, error });
      } finally {
        changesRunning.delete(conversationId);
      }
    },

    async redecodeAwaitingKey(conversationId) {
      const conversation = await getLocalConversation(conversationId);
      const timeline = get().byConversation[conversationId];
      const waiting = timeline
        ? [...(await readStoredMessages(idsAwaitingKey(timeline.rows))).values()]
        : conversation?.lastPreviewStatus === 'missing_session'
          ? await readChainDesc(conversationId, null, 1)
          : [];
      if (waiting.length === 0) return;
      const results = await ensureDecodedViews(waiting, conversation?.type ?? 'direct', ownUserId());
      for (const [messageId, { decodeStatus }] of results) {
        if (awaitsKey(decodeStatus)) results.delete(messageId);
      }
      get().updateRows(conversationId, (row) => {
        const result = row.messageId ? results.get(row.messageId) : undefined;
        if (!result || row.isDeleted) return row;
        return { ...row, ...contentFields(result.renderText), decodeStatus: result.decodeStatus };
      });
      const last = waiting.find((record) => record.sequence === conversation?.lastMessageSequence);
      const result = last && results.get(last.messageId);
      if (result) {
        await refreshPreviewAfterEdit(conversationId, last.messageId, result.renderText, result.decodeStatus);
      }
    },
  };
};
