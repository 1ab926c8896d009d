import { getConversation } from '@/api/conversations-api';
import { getMessageErrorMessage, sendMessage as postMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { AccountChangedError, createSignInGuard, isDecoyMode, ownUserId } from '@/core/current-account';
import type { DeviceRegistration } from '@/crypto/device-registration';
import { isKeyOutOfDate, retryOnOutdatedKey } from '@/crypto/e2e-state';
import { prepareOutgoingEnvelope } from '@/crypto/message-envelopes';
import { contextOfDetail, contextOfRecord } from '@/messaging/chat-context';
import { invokeMentionedSpaceBots } from '@/messaging/mentioned-bots';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { revokeSentFileUrl } from '@/platform/file-urls';
import { ApiError, fallbackIfRefused, isRetriableRequestFailure } from '@/session/api-client';
import { isDeviceFullError } from '@/storage/db-errors';
import {
  deletePendingOutgoing,
  getPendingOutgoingByClientMessageId,
  type OutboxItem,
  updatePendingOutgoingStatus,
} from '@/storage/messages';
import type { LocalConversationRecord, PendingOutgoingMessage } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { storeArrivals } from '../arriving/store-arrivals';
import { toCryptoConversationType, updateKeyState } from '../decode';
import { bumpParentDiscussionCommentCount } from '../discussions';
import { showLocalNewMessages } from '../history/catch-up';
import { parseSendOptions } from './stored-send-options';

const log = createDevLogger('message-store');

/**
 * Returns the context in which to send a message, or null if neither the device nor the server knows the
 * chat. Rejects if the server cannot be reached.
 */
export async function resolveSendContext(
  { conversationId, conversationType, groupStateVersion, peerUserId }: PendingOutgoingMessage,
  chat: LocalConversationRecord | null,
): Promise<ConversationContext | null> {
  if (chat) return contextOfRecord(chat);
  // Comment threads and chats found through the feed are not in the list.
  if (conversationType) return { conversationId, conversationType, groupStateVersion, peerUserId };
  const detail = await fallbackIfRefused(getConversation(conversationId), null);
  return detail && contextOfDetail(detail);
}

async function encryptAndPost(
  { message: record, replyToSenderId }: OutboxItem,
  device: Promise<DeviceRegistration>,
  context: ConversationContext,
  text: string,
  checkSignIn: () => void,
): Promise<MessageEnvelope> {
  const { conversationId, replyToMessageId } = record;
  const senderId = ownUserId();
  const [activeKeyVersion, { deviceId }] = await Promise.all([updateKeyState(context), device]);
  const options = parseSendOptions(record);
  return retryOnOutdatedKey(conversationId, async () => {
    const envelope = await prepareOutgoingEnvelope({
      conversationId,
      conversationType: toCryptoConversationType(context.conversationType),
      peerUserId: context.peerUserId ?? undefined,
      keyVersion: activeKeyVersion,
      plaintext: text,
      senderId: senderId ?? undefined,
      replyToSenderId,
    });
    checkSignIn(); // must not be sent with the next user's token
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
  });
}

/** Stores a message that the server has accepted. */
async function storeDeliveredMessage(
  { conversationId, localPendingId, retryCount }: PendingOutgoingMessage,
  envelope: MessageEnvelope,
): Promise<void> {
  // Behind the decoy PIN only its status is recorded. The next sync brings the message, and finds its text in
  // the outbox.
  if (isDecoyMode()) return updatePendingOutgoingStatus(localPendingId, 'sent', null, retryCount);
  const { newMessages } = await storeArrivals(conversationId, [envelope], { live: true });
  if (newMessages.length > 0) await bumpParentDiscussionCommentCount(conversationId, 1);
  else await deletePendingOutgoing(localPendingId);
  useConversationListStore
    .getState()
    .refreshFromLocal([conversationId])
    .catch((error) => log('refreshing the chat list failed', { error }));
  // Earlier messages may be missing here.
  void showLocalNewMessages(conversationId, { upTo: envelope.sequence });
}

/**
 * Messages that the server has accepted but a full device could not store: they are sent again, but call
 * their bots only once.
 */
const accountAcceptedUnstored = perAccount(() => new Set<string>());

/**
 * Must be retried: "deferred" before any message that was written later, "overtaken" after them, because the
 * server may never accept it.
 */
type Outcome = 'accepted' | 'refused' | 'deferred' | 'overtaken';

/** If the server has failed to process a message for this long, later ones go ahead. */
const MAX_BLOCKING_MS = 60_000;
/** By message, when that began. Only status 500 counts: anything else affects the others, too. */
const accountServerErrors = perAccount(() => new Map<string, number>());

/** Tries to send one message. */
export async function deliverMessage(
  outboxItem: OutboxItem,
  device: Promise<DeviceRegistration>,
  retryCount: number,
): Promise<Outcome> {
  const { message: record, chat } = outboxItem;
  const { conversationId, localPendingId } = record;
  const checkSignIn = createSignInGuard();
  const setStatus = async (sendStatus: 'pending' | 'failed', errorMessage: string | null) => {
    try {
      await updatePendingOutgoingStatus(localPendingId, sendStatus, errorMessage, retryCount);
    } catch (error) {
      if (!isDeviceFullError(error)) throw error; // the message is sent without the status update
    }
  };
  const acceptedUnstored = accountAcceptedUnstored();
  let isAccepted = false;
  try {
    const context = await resolveSendContext(record, chat);
    if (!context) return 'refused';
    if (record.sendStatus === 'failed') await setStatus('pending', null);
    const text = record.contentText ?? record.draftText;
    const envelope = await encryptAndPost(outboxItem, device, context, text, checkSignIn).finally(
      checkSignIn,
    );
    isAccepted = true;
    if (!acceptedUnstored.has(localPendingId))
      void invokeMentionedSpaceBots(conversationId, envelope.id, text);
    await storeDeliveredMessage(record, envelope);
    for (const { localUri } of record.attachments) revokeSentFileUrl(localUri);
    return 'accepted';
  } catch (error) {
    if (error instanceof AccountChangedError) return 'deferred';
    log('send failed', { localPendingId, retryCount, error });
    // The message is missing from the outbox if the device was too full to store it, or if only the response
    // was lost: the server's event for the new message has then removed it.
    const pending = await getPendingOutgoingByClientMessageId(record.clientMessageId).catch(() => null);
    if (!pending) return isAccepted ? 'accepted' : 'refused';
    if (isAccepted) acceptedUnstored.add(localPendingId);
    // It stays in the outbox until it can be deleted. If it is sent again, the server recognises its id.
    if (isAccepted && isDeviceFullError(error)) return 'accepted';
    if (isRetriableRequestFailure(error) || isKeyOutOfDate(error)) {
      await setStatus('pending', null);
      const serverErrors = accountServerErrors();
      if (!(error instanceof ApiError && error.status === 500)) {
        serverErrors.delete(localPendingId);
        return 'deferred';
      }
      const failingSince = serverErrors.get(localPendingId) ?? Date.now();
      serverErrors.set(localPendingId, failingSince);
      return isOver(failingSince, MAX_BLOCKING_MS) ? 'overtaken' : 'deferred';
    }
    await setStatus('failed', getMessageErrorMessage(error, 'send'));
    return 'refused';
  }
}
