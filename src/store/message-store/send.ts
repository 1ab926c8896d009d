import type { StoreApi } from 'zustand';
import { getMessageErrorMessage, sendMessage as postMessage } from '@/api/messages-api';
import { getActiveAccountScope } from '@/core/account-scope';
import { createDevLogger } from '@/core/dev-logger';
import { createKeyedQueue } from '@/core/keyed-queue';
import { accountGuard, forThisAccount, isDecoyMode, LateAnswerError, ownUserId } from '@/core/this-account';
import { invalidateE2eState } from '@/crypto/chat-keys';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import { invokeMentionedSpaceBots } from '@/messaging/bot-services';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext, MessageRow, SendOptions } from '@/model/types/timeline';
import { randomUuid } from '@/platform/random';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { buildDecoyOutgoingRow, isDecoyConversationId } from '@/session/decoy-data';
import { getLocalConversation } from '@/storage/conversations';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import {
  deletePendingOutgoing,
  getMessageById,
  getPendingOutgoingByClientMessageId,
  listAllUnsentPendingOutgoing,
  listPendingOutgoing,
  updatePendingOutgoingStatus,
  upsertPendingOutgoing,
} from '@/storage/messages';
import { readReactions, writeViews } from '@/storage/messages/history';
import type { LocalMessageRecord, PendingOutgoingMessage } from '@/storage/types';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { finishUploads, hasUploadResult } from './attachments';
import { toCryptoConversationType, viewOf } from './decode';
import { touchPreview } from './preview-fields';
import { contextOf } from './previews';
import { joinsRows, pendingRowKey, placeRow, toRowFromMessage, toRowFromPending } from './rows';
import { liveArrivalIds } from './shared-state';
import { storeArrivals } from './stored-messages';
import type { GetStore, InternalActions, MessageStore, SendActions, Slice } from './types';

const log = createDevLogger('message-store');

const FIRST_RETRY_MS = 3000;
const LONGEST_RETRY_MS = 30_000;

const retryDelay = (retryCount: number) =>
  Math.min(FIRST_RETRY_MS * 2 ** Math.min(retryCount, 4), LONGEST_RETRY_MS);

/** What an unsent message must keep beside its text until it is sent, also over a restart. */
interface KeptOptions extends Pick<SendOptions, 'toFeed' | 'feedAudience' | 'viaBotUserId'> {
  forwardedFromSenderId?: string | null;
}

function keptOptions(record: PendingOutgoingMessage): KeptOptions {
  try {
    return (record.optionsJson && JSON.parse(record.optionsJson)) || {};
  } catch {
    return {};
  }
}

let lastCreation = 0;

/** Two texts written within one millisecond keep their order. */
function creationTime(): string {
  lastCreation = Math.max(Date.now(), lastCreation + 1);
  return new Date(lastCreation).toISOString();
}

async function contextOfPending(record: PendingOutgoingMessage): Promise<ConversationContext | null> {
  const conversation = await getLocalConversation(record.conversationId);
  if (conversation) return contextOf(conversation);
  // Comments threads and chats met in the feed are not in the list.
  if (!record.conversationType) return null;
  return {
    conversationId: record.conversationId,
    conversationType: record.conversationType as ConversationContext['conversationType'],
    groupStateVersion: record.groupStateVersion ?? null,
    peerUserId: record.peerUserId ?? null,
  };
}

const isE2eConflict = (error: unknown) =>
  error instanceof ApiError &&
  error.status === 409 &&
  ['E2E_REQUIRED', 'E2E_NOT_ACTIVE'].includes((error.body as { message?: string } | null)?.message ?? '');

async function encryptAndPost(
  record: PendingOutgoingMessage,
  context: ConversationContext,
  text: string,
): Promise<MessageEnvelope> {
  const guard = accountGuard();
  const { conversationId, replyToMessageId } = record;
  const conversationType = toCryptoConversationType(context.conversationType);
  const senderId = ownUserId();
  const activeKeyVersion = await ensureActiveKeyState(
    conversationId,
    conversationType,
    context.groupStateVersion ?? null,
  );
  const { deviceId } = await ensureDeviceRegistered();
  const replyTarget = replyToMessageId ? await getMessageById(replyToMessageId) : null;
  const options = keptOptions(record);
  const post = async () => {
    const envelope = await prepareOutgoingEnvelope({
      conversationId,
      conversationType,
      peerUserId: context.peerUserId ?? undefined,
      keyVersion: activeKeyVersion,
      plaintext: text,
      senderId: senderId ?? undefined,
      replyToSenderId: replyTarget?.senderId ?? null,
    });
    guard(); // the next person's token must not send it
    const needsKeyVersion = (envelope.cryptoFormat as string) === 'GROUP_SENDERKEY_V1';
    return postMessage(conversationId, {
      clientMessageId: record.clientMessageId,
      threadId: record.threadId ?? undefined,
      ciphertext: envelope.ciphertext,
      senderDeviceId: deviceId,
      cryptoFormat: envelope.cryptoFormat,
      keyVersion: envelope.keyVersion ?? (needsKeyVersion ? activeKeyVersion : undefined),
      messageHeader: envelope.messageHeader ?? undefined,
      replyToMessageId: replyToMessageId ?? undefined,
      forwardedFromSenderId: options.forwardedFromSenderId ?? undefined,
      toFeed: options.toFeed || undefined,
      feedToContacts: options.feedAudience?.toContacts,
      feedSpaceIds: options.feedAudience?.spaceIds,
      viaBotUserId: options.viaBotUserId ?? undefined,
    });
  };
  try {
    return await post();
  } catch (error) {
    if (!isE2eConflict(error)) throw error;
    // Another device has switched the chat's encryption; what was known of it is out of date.
    invalidateE2eState(conversationId);
    return post();
  }
}

/** Puts a delivered message where its pending row stood. Answers whether others before it are missing here. */
function replacePendingRow(get: GetStore, pendingKey: string, message: LocalMessageRecord, row: MessageRow) {
  let missedSome = false;
  get().updateTimeline(message.conversationId, ({ rows, hasMoreNewer }) => {
    const shown = rows.find((other) => other.key === row.key);
    missedSome = !shown && !hasMoreNewer && !joinsRows(rows, message);
    if (missedSome) {
      // It waits at the end until the others are here.
      const delivered = { sendStatus: 'delivered' as const };
      return { rows: rows.map((other) => (other.key === pendingKey ? { ...other, ...delivered } : other)) };
    }
    // The echo was here first and its row may have changed since, unless its text was still unread.
    const isRead = shown && shown.decodeStatus !== 'pending';
    if (!isRead && !hasMoreNewer) return { rows: placeRow(rows, row) };
    return { rows: rows.filter((other) => other.key !== pendingKey) };
  });
  return missedSome;
}

/** Takes a message over that the server has accepted. */
async function settleDelivered(
  get: GetStore,
  record: PendingOutgoingMessage,
  text: string,
  envelope: MessageEnvelope,
): Promise<void> {
  const { conversationId } = record;
  const { fresh, known } = await storeArrivals(conversationId, [envelope]);
  const message = fresh[0] ?? known.get(envelope.id)!;
  const result = { renderText: text, decodeStatus: 'decoded' as const };
  if (fresh.length > 0) {
    await writeViews([viewOf(message, result)]);
    await get().bumpParentDiscussionCommentCount(conversationId, 1);
  }
  await deletePendingOutgoing(record.localPendingId);
  await touchPreview(message, result);
  const reactions = (await readReactions([message.messageId])).get(message.messageId);
  const row = toRowFromMessage(message, result, ownUserId(), reactions);
  const missedSome = replacePendingRow(get, pendingRowKey(record.localPendingId), message, row);
  useConversationListStore
    .getState()
    .refreshFromLocal()
    .catch((error) => log('chat list not refreshed', { error }));
  if (missedSome) {
    get()
      .showLocalNewMessages(conversationId)
      .catch((error) => log('open chat not brought up to date', { conversationId, error }));
  }
}

type Outcome = 'done' | 'held';

async function attempt(get: GetStore, record: PendingOutgoingMessage, retryCount: number): Promise<Outcome> {
  const { conversationId, localPendingId } = record;
  const setStatus = async (sendStatus: 'pending' | 'failed', errorMessage: string | null) => {
    await updatePendingOutgoingStatus(localPendingId, sendStatus, errorMessage, retryCount);
    get().updateRow(conversationId, pendingRowKey(localPendingId), { sendStatus, errorMessage, retryCount });
  };
  try {
    const context = await contextOfPending(record);
    if (!context) return 'done';
    if (record.sendStatus === 'failed') await setStatus('pending', null);
    const text = record.contentText ?? record.draftText;
    const envelope = await forThisAccount(encryptAndPost(record, context, text));
    void invokeMentionedSpaceBots(conversationId, envelope.id, text);
    await settleDelivered(get, record, text, envelope);
    return 'done';
  } catch (error) {
    if (error instanceof LateAnswerError) {
      scheduleRetry(get, retryCount);
      return 'held';
    }
    log('send failed', { localPendingId, retryCount, error });
    // The echo can arrive although the answer got lost.
    if (!(await getPendingOutgoingByClientMessageId(record.clientMessageId))) return 'done';
    if (isRetriableRequestFailure(error)) {
      await setStatus('pending', null);
      scheduleRetry(get, retryCount);
      return 'held';
    }
    await setStatus('failed', getMessageErrorMessage(error, 'send'));
    return 'done';
  }
}

let retryTimer: ReturnType<typeof setTimeout> | undefined;

function scheduleRetry(get: GetStore, retryCount: number): void {
  if (retryTimer !== undefined) return;
  retryTimer = setTimeout(() => {
    retryTimer = undefined;
    void get().flushPendingOutgoing();
  }, retryDelay(retryCount));
}

/** Refused messages that are to be tried once more. */
const retryRefused = new Set<string>();
/** Messages of this run of the app that no attempt has touched. */
const untried = new Set<string>();
const attemptEnded = new Map<string, () => void>();

/** Sends what waits in a chat, the oldest text first; a temporary failure holds all that were written later. */
async function sendWaiting(get: GetStore, conversationId: string): Promise<void> {
  for (const { attachmentTransferIds, clientMessageId, localPendingId } of await listPendingOutgoing(
    conversationId,
  )) {
    if (attachmentTransferIds.length > 0) continue;
    const record = await getPendingOutgoingByClientMessageId(clientMessageId);
    const isRetried = retryRefused.delete(localPendingId);
    if (!record || (record.sendStatus !== 'pending' && !isRetried)) continue;
    const retryCount = untried.delete(localPendingId) ? 0 : record.retryCount + 1;
    const outcome = await attempt(get, record, retryCount);
    attemptEnded.get(localPendingId)?.();
    if (outcome === 'held') return;
  }
}

interface Sender {
  /** Something was written or retried after the running pass had read the outbox. */
  again: boolean;
  done: Promise<void>;
}

const senders = new Map<string, Sender>();

/** One sender for each chat: what comes while it works is sent behind. */
function sendChatInOrder(get: GetStore, conversationId: string): Promise<void> {
  const running = senders.get(conversationId);
  if (running) {
    running.again = true;
    return running.done;
  }
  const sender: Sender = { again: false, done: Promise.resolve() };
  senders.set(conversationId, sender);
  const work = async () => {
    try {
      do {
        sender.again = false;
        await sendWaiting(get, conversationId);
      } while (sender.again);
    } catch (error) {
      log('outbox not read', { conversationId, error });
    } finally {
      senders.delete(conversationId);
    }
  };
  sender.done = work();
  return sender.done;
}

const inWritingOrder = createKeyedQueue();
let flushing = false;

type SendSlice = SendActions & Pick<InternalActions, 'sendPending'>;

/** A message taken back while it was on its way may arrive all the same: then it goes for everybody. */
function removeOnArrival(api: StoreApi<MessageStore>, conversationId: string, clientMessageId: string) {
  const scope = getActiveAccountScope();
  const stop = api.subscribe(({ byConversation, deleteMessageAction }, before) => {
    if (getActiveAccountScope() !== scope) return stop();
    const timeline = byConversation[conversationId];
    if (!timeline || timeline === before.byConversation[conversationId]) return;
    const arrived = timeline.rows.find((row) => row.clientMessageId === clientMessageId);
    if (!arrived?.messageId) return;
    stop();
    void deleteMessageAction(conversationId, arrived.messageId);
  });
}

export const createSendSlice: Slice<SendSlice> = (_set, get, api) => ({
  sendPending: (conversationId) => sendChatInOrder(get, conversationId),

  async sendMessage(
    context,
    text,
    replyToMessageId = null,
    forwardedFromSenderId = null,
    attachments = [],
    options = {},
  ) {
    const { conversationId } = context;
    if (isDecoyConversationId(conversationId)) {
      const row = buildDecoyOutgoingRow(text);
      get().updateTimeline(conversationId, ({ rows }) => ({ rows: placeRow(rows, row) }), { create: true });
      return null;
    }
    const createdAt = creationTime();
    const { threadId = null, clientMessageId = randomUuid(), ...kept } = options;
    const localPendingId = `local-${clientMessageId}`;
    const record: PendingOutgoingMessage = {
      localPendingId,
      conversationId,
      clientMessageId,
      draftText: text,
      replyToMessageId,
      threadId,
      sendStatus: 'pending',
      retryCount: 0,
      createdAt,
      lastErrorMessage: null,
      attachmentTransferIds: attachments.map((_, index) => `${clientMessageId}_${index}`),
      attachments,
      conversationType: context.conversationType,
      groupStateVersion: context.groupStateVersion,
      peerUserId: context.peerUserId,
      optionsJson: JSON.stringify({ ...kept, forwardedFromSenderId } satisfies KeptOptions),
      contentText: null,
    };
    await inWritingOrder(conversationId, async () => {
      await get().returnToLiveTail(context);
      await upsertPendingOutgoing(record);
    });
    const row = toRowFromPending(record, ownUserId());
    liveArrivalIds.add(row.key).add(clientMessageId);
    get().updateTimeline(conversationId, ({ rows }) => ({ rows: placeRow(rows, row) }), { create: true });

    if (attachments.length > 0) {
      const { startUpload } = useAttachmentTransferStore.getState();
      for (const [index, file] of attachments.entries()) {
        void startUpload({
          transferId: record.attachmentTransferIds[index]!,
          conversationId,
          localUri: file.localUri,
          name: file.name,
          mime: file.mime,
          kind: file.kind,
          width: file.width,
          height: file.height,
          compressVideo: Boolean(file.compress) && file.kind === 'video',
        });
      }
      return localPendingId;
    }

    untried.add(localPendingId);
    const ended = new Promise<void>((resolve) => {
      attemptEnded.set(localPendingId, resolve);
    });
    await Promise.race([ended, sendChatInOrder(get, conversationId)]);
    attemptEnded.delete(localPendingId);
    return localPendingId;
  },

  async retrySend(context, localPendingId) {
    const { conversationId } = context;
    const outbox = await listPendingOutgoing(conversationId);
    const record = outbox.find((candidate) => candidate.localPendingId === localPendingId);
    if (!record) return;
    if (record.attachmentTransferIds.length > 0) {
      const { transfers, retryUpload } = useAttachmentTransferStore.getState();
      for (const transferId of record.attachmentTransferIds) {
        const transfer = transfers[transferId];
        if (!transfer || transfer.status === 'in_progress') continue;
        if (transfer.status !== 'completed' || !hasUploadResult(transfer)) void retryUpload(transferId);
      }
      await finishUploads(get, record.clientMessageId);
      return;
    }
    if (record.sendStatus === 'failed') retryRefused.add(localPendingId);
    await sendChatInOrder(get, conversationId);
  },

  async flushPendingOutgoing() {
    if (flushing || useAuthStore.getState().status !== 'authenticated') return;
    if (isDecoyMode()) {
      scheduleRetry(get, 4);
      return;
    }
    flushing = true;
    try {
      const unsent = (await listAllUnsentPendingOutgoing()).filter(
        (record) => record.attachmentTransferIds.length === 0,
      );
      for (const record of unsent) {
        if (record.sendStatus === 'failed') retryRefused.add(record.localPendingId);
      }
      const chats = new Set(unsent.map((record) => record.conversationId));
      await Promise.all([...chats].map((conversationId) => sendChatInOrder(get, conversationId)));
    } catch (error) {
      log('unsent messages not read', { error });
    } finally {
      flushing = false;
    }
  },

  async discardPendingMessage(conversationId, localPendingId) {
    const outbox = await listPendingOutgoing(conversationId);
    const record = outbox.find((candidate) => candidate.localPendingId === localPendingId);
    const { cancelTransfer, dismissTransfer } = useAttachmentTransferStore.getState();
    for (const transferId of record?.attachmentTransferIds ?? []) {
      cancelTransfer(transferId);
      await dismissTransfer(transferId);
    }
    if (record?.sendStatus === 'pending') removeOnArrival(api, conversationId, record.clientMessageId);
    await deletePendingOutgoing(localPendingId);
    get().removeRows(conversationId, [pendingRowKey(localPendingId)]);
  },
});
