import { getConversation } from '@/api/conversations-api';
import { getMessageErrorMessage, sendMessage as postMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { LateAnswerError, ownUserId, signInGuard } from '@/core/this-account';
import { invalidateE2eState } from '@/crypto/chat-keys';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import { invokeMentionedSpaceBots } from '@/messaging/bot-services';
import { contextOfDetail, contextOfRecord } from '@/messaging/chat-context';
import { pendingRowKey } from '@/model/row-keys';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext, MessageRow, SendOptions } from '@/model/types/timeline';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { getLocalConversation } from '@/storage/conversations';
import {
  deletePendingOutgoing,
  getMessageById,
  getPendingOutgoingByClientMessageId,
  listAllUnsentPendingOutgoing,
  listPendingOutgoing,
  updatePendingOutgoingStatus,
} from '@/storage/messages';
import { readReactions, writeViews } from '@/storage/messages/history';
import type { LocalMessageRecord, PendingOutgoingMessage } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { showLocalNewMessages } from './catch-up';
import { toCryptoConversationType, updateKeyState, viewOf } from './decode';
import { bumpParentDiscussionCommentCount } from './discussions';
import { touchPreview } from './preview-fields';
import { joinsRows, placeRow, toRowFromMessage } from './rows';
import { storeArrivals } from './stored-messages';
import { updateRow, updateTimeline } from './timelines';

/**
 * Sends what was written, in its order, until the server has it. A decoy PIN hides the chats and stops nothing here;
 * with the account the work ends.
 */

const log = createDevLogger('message-store');

const FIRST_RETRY_MS = 3000;
const LONGEST_RETRY_MS = 30_000;

const retryDelay = (retryCount: number) =>
  Math.min(FIRST_RETRY_MS * 2 ** Math.min(retryCount, 4), LONGEST_RETRY_MS);

/** What an unsent message must keep beside its text until it is sent, also over a restart. */
export interface KeptOptions extends Pick<SendOptions, 'toFeed' | 'feedAudience' | 'viaBotUserId'> {
  forwardedFromSenderId?: string | null;
}

function keptOptions(record: PendingOutgoingMessage): KeptOptions {
  try {
    return (record.optionsJson && JSON.parse(record.optionsJson)) || {};
  } catch {
    return {};
  }
}

/** Where an unsent message goes; null when neither the device nor the server knows the chat. */
export async function contextOfPending(record: PendingOutgoingMessage): Promise<ConversationContext | null> {
  const { conversationId, conversationType, groupStateVersion, peerUserId } = record;
  const conversation = await getLocalConversation(conversationId);
  if (conversation) return contextOfRecord(conversation);
  // Comments threads and chats met in the feed are not in the list.
  if (conversationType) return { conversationId, conversationType, groupStateVersion, peerUserId };
  const detail = await getConversation(conversationId).catch(() => null);
  return detail && contextOfDetail(detail);
}

// One message

const isE2eConflict = (error: unknown) =>
  error instanceof ApiError &&
  error.status === 409 &&
  ['E2E_REQUIRED', 'E2E_NOT_ACTIVE'].includes((error.body as { message?: string } | null)?.message ?? '');

async function encryptAndPost(
  record: PendingOutgoingMessage,
  context: ConversationContext,
  text: string,
  checkSignIn: () => void,
): Promise<MessageEnvelope> {
  const { conversationId, replyToMessageId } = record;
  const senderId = ownUserId();
  const activeKeyVersion = await updateKeyState(context);
  const { deviceId } = await ensureDeviceRegistered();
  const replyTarget = replyToMessageId ? await getMessageById(replyToMessageId) : null;
  const options = keptOptions(record);
  const post = async () => {
    const envelope = await prepareOutgoingEnvelope({
      conversationId,
      conversationType: toCryptoConversationType(context.conversationType),
      peerUserId: context.peerUserId ?? undefined,
      keyVersion: activeKeyVersion,
      plaintext: text,
      senderId: senderId ?? undefined,
      replyToSenderId: replyTarget?.senderId ?? null,
    });
    checkSignIn(); // the next person's token must not send it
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
function replacePendingRow(pendingKey: string, message: LocalMessageRecord, row: MessageRow): boolean {
  let missedSome = false;
  updateTimeline(message.conversationId, ({ rows, hasMoreNewer }) => {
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
    await bumpParentDiscussionCommentCount(conversationId, 1);
  }
  await deletePendingOutgoing(record.localPendingId);
  await touchPreview(message, result);
  const reactions = (await readReactions([message.messageId])).get(message.messageId);
  const row = toRowFromMessage(message, result, ownUserId(), reactions);
  const missedSome = replacePendingRow(pendingRowKey(record.localPendingId), message, row);
  useConversationListStore
    .getState()
    .refreshFromLocal()
    .catch((error) => log('chat list not refreshed', { error }));
  if (missedSome) {
    showLocalNewMessages(conversationId).catch((error) =>
      log('open chat not brought up to date', { conversationId, error }),
    );
  }
}

type Outcome = 'done' | 'held';

async function attempt(record: PendingOutgoingMessage, retryCount: number): Promise<Outcome> {
  const { conversationId, localPendingId } = record;
  const checkSignIn = signInGuard();
  const setStatus = async (sendStatus: 'pending' | 'failed', errorMessage: string | null) => {
    await updatePendingOutgoingStatus(localPendingId, sendStatus, errorMessage, retryCount);
    updateRow(conversationId, pendingRowKey(localPendingId), { sendStatus, errorMessage, retryCount });
  };
  try {
    const context = await contextOfPending(record);
    if (!context) return 'done';
    if (record.sendStatus === 'failed') await setStatus('pending', null);
    const text = record.contentText ?? record.draftText;
    const envelope = await encryptAndPost(record, context, text, checkSignIn).finally(checkSignIn);
    void invokeMentionedSpaceBots(conversationId, envelope.id, text);
    await settleDelivered(record, text, envelope);
    return 'done';
  } catch (error) {
    if (error instanceof LateAnswerError) return 'held'; // until its author signs in again
    log('send failed', { localPendingId, retryCount, error });
    // The echo can arrive although the answer got lost.
    if (!(await getPendingOutgoingByClientMessageId(record.clientMessageId))) return 'done';
    if (isRetriableRequestFailure(error)) {
      await setStatus('pending', null);
      scheduleRetry(retryCount);
      return 'held';
    }
    await setStatus('failed', getMessageErrorMessage(error, 'send'));
    return 'done';
  }
}

// All that wait

interface Sender {
  /** Something was written or retried after the running pass had read the outbox. */
  again: boolean;
  done: Promise<void>;
}

const accountWork = perAccount(
  () => ({
    senders: new Map<string, Sender>(),
    /** Refused messages that are to be tried once more. */
    retryRefused: new Set<string>(),
    /** Messages of this run of the app that were not tried yet, and whom to tell when they were. */
    untried: new Map<string, () => void>(),
    isFlushing: false,
    retryTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ retryTimer }) => clearTimeout(retryTimer),
);

/** Sends what waits in a chat, the oldest text first; a temporary failure holds all that were written later. */
async function sendWaiting(conversationId: string): Promise<void> {
  const { retryRefused, untried } = accountWork();
  for (const { attachmentTransferIds, clientMessageId, localPendingId } of await listPendingOutgoing(
    conversationId,
  )) {
    if (attachmentTransferIds.length > 0) continue;
    const record = await getPendingOutgoingByClientMessageId(clientMessageId);
    const isRetried = retryRefused.delete(localPendingId);
    if (!record || (record.sendStatus !== 'pending' && !isRetried)) continue;
    const tellTried = untried.get(localPendingId);
    untried.delete(localPendingId);
    const outcome = await attempt(record, tellTried ? 0 : record.retryCount + 1);
    tellTried?.();
    if (outcome === 'held') return;
  }
}

/** One sender for each chat: what comes while it works is sent behind. */
export function sendPending(conversationId: string): Promise<void> {
  const { senders } = accountWork();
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
        await sendWaiting(conversationId);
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

/** Ends when the message has been tried once, or has to wait for an older one. */
export async function sendFirstTime(conversationId: string, localPendingId: string): Promise<void> {
  const tried = new Promise<void>((resolve) => {
    accountWork().untried.set(localPendingId, resolve);
  });
  await Promise.race([tried, sendPending(conversationId)]);
}

export async function sendRefusedAgain(conversationId: string, localPendingId: string): Promise<void> {
  accountWork().retryRefused.add(localPendingId);
  await sendPending(conversationId);
}

/** Sends every unsent message that needs no upload. */
export async function flushPendingOutgoing(): Promise<void> {
  const work = accountWork();
  if (work.isFlushing || useAuthStore.getState().status !== 'authenticated') return;
  work.isFlushing = true;
  try {
    const unsent = (await listAllUnsentPendingOutgoing()).filter(
      (record) => record.attachmentTransferIds.length === 0,
    );
    for (const record of unsent) {
      if (record.sendStatus === 'failed') work.retryRefused.add(record.localPendingId);
    }
    const chats = new Set(unsent.map((record) => record.conversationId));
    await Promise.all([...chats].map(sendPending));
  } catch (error) {
    log('unsent messages not read', { error });
  } finally {
    work.isFlushing = false;
  }
}

function scheduleRetry(retryCount: number): void {
  const work = accountWork();
  work.retryTimer ??= setTimeout(() => {
    work.retryTimer = undefined;
    void flushPendingOutgoing();
  }, retryDelay(retryCount));
}
