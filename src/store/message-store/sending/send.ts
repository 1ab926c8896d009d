import { perAccount } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { isDecoyMode, ownUserId } from '@/core/current-account';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { clientMessageIdOf, localPendingIdOf, pendingRowKey } from '@/model/row-keys';
import type { ConversationContext, MessageRow, SendOptions } from '@/model/types/timeline';
import { randomUuid } from '@/platform/random';
import { deleteMessagePlan, listMessagePlans, saveMessagePlan } from '@/storage/message-plans';
import {
  deletePendingOutgoing,
  getMessageByClientId,
  listPendingOutgoing,
  type OutboxItem,
  updatePendingOutgoingStatus,
  upsertPendingOutgoing,
} from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import { resumeDeferredTransfers, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { withUnsavedWarning } from '../../unsaved-work';
import { justSentClientIds } from '../arriving/message-marks';
import { deleteMessageAction } from '../changing/deletions';
import { newestDelivered, toRowFromPending } from '../timeline/rows';
import { returnToLiveTail } from '../timeline/stored-tail';
import { rowsOf, updateUnstoredRows, waitForPaint } from '../timeline/timelines';
import { unstoredRowsOf } from '../timeline/unstored-rows';
import { finishUploads, hasUploadResult, startUploads, uploadIdOf } from './attachments';
import { holdForThread, retryRejectedMessage, sendNewMessage, sendPending } from './outbox';
import type { StoredSendOptions } from './stored-send-options';

export interface MessageSendOptions extends SendOptions {
  /** Chosen by a caller that must find the message again after a restart. */
  clientMessageId?: string;
  /** Resolve as soon as the device has stored the message, not after the first attempt to deliver it. */
  resolvesOnceStored?: boolean;
  /** A thread that is still being created for the message; null if that fails. */
  pendingThread?: Promise<string | null>;
}

let lastCreatedAt = 0;

/**
 * Returns a time by the server's clock, because a refused message is sorted among those from the server. This
 * device may be hours off and not know it yet, so no message is older than those its author had in view. Two
 * messages written within one millisecond keep their order.
 */
function nextCreatedAt(conversationId: string): string {
  const rows = rowsOf(conversationId);
  const displayedTimes = [rows[0], newestDelivered(rows)].map((row) => Date.parse(row?.createdAt ?? '') || 0);
  lastCreatedAt = Math.max(serverNow(), lastCreatedAt + 1, ...displayedTimes);
  return new Date(lastCreatedAt).toISOString();
}

/** Messages that the device is still storing. */
const accountWrites = perAccount(() => new Map<string, Promise<void>>());

/** Microtasks to wait for: a message that needs no other requests is sent after about 25. */
const MICROTASKS_BEFORE_RENDER = 50;

/**
 * Lets the request go out before React renders the list with the new message, which takes longer. The browser
 * paints only after all these microtasks, so the bubble appears no later.
 */
async function yieldToRequest() {
  for (let turn = 0; turn < MICROTASKS_BEFORE_RENDER; turn += 1) await null;
}

/** Shows a message that the device has not stored yet. */
export function showOutgoingMessage(
  record: PendingOutgoingMessage,
  sendStatus: MessageRow['sendStatus'],
): void {
  const row = { ...toRowFromPending(record, ownUserId()), sendStatus };
  justSentClientIds.add(record.clientMessageId);
  updateUnstoredRows(record.conversationId, (unstoredRows) => void unstoredRows.set(row.key, { row }), {
    create: true,
  });
}

/** Returns the id of the pending record; null for decoy chats, which have none. */
export async function sendMessage(
  context: ConversationContext,
  text: string,
  replyToMessageId: string | null = null,
  forwardedFromSenderId: string | null = null,
  attachments: OutgoingAttachment[] = [],
  options: MessageSendOptions = {},
): Promise<string | null> {
  const { conversationId } = context;
  const createdAt = nextCreatedAt(conversationId);
  const {
    threadId = null,
    clientMessageId = randomUuid(),
    resolvesOnceStored,
    pendingThread,
    ...storedOptions
  } = options;
  const localPendingId = localPendingIdOf(clientMessageId);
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
    attachmentTransferIds: attachments.map((_, index) => uploadIdOf(clientMessageId, index)),
    attachments,
    conversationType: context.conversationType,
    groupStateVersion: context.groupStateVersion,
    peerUserId: context.peerUserId,
    optionsJson: JSON.stringify({ ...storedOptions, forwardedFromSenderId } satisfies StoredSendOptions),
    contentText: null,
  };
  if (attachments.length > 0) accountUploads().add(localPendingId);
  const stored = upsertPendingOutgoing(record);
  const pendingWrites = accountWrites();
  const write = stored
    .catch(() => {}) // handled below
    .then(() => void pendingWrites.delete(localPendingId));
  pendingWrites.set(localPendingId, write);
  if (pendingThread) holdForThread(conversationId, localPendingId, pendingThread);
  const firstAttempt = attachments.length > 0 ? null : sendNewMessage(record, outboxItemOf(record));
  if (firstAttempt) await yieldToRequest();
  showOutgoingMessage(record, 'writing');
  // Until their uploads start, files exist only in the page.
  const withUnloadWarning = <T>(step: Promise<T>) =>
    attachments.length > 0 ? withUnsavedWarning(step) : step;
  try {
    await withUnloadWarning(stored);
  } catch (error) {
    const isSent = await firstAttempt;
    if (!isSent) {
      updateUnstoredRows(
        conversationId,
        (unstoredRows) => void unstoredRows.delete(pendingRowKey(localPendingId)),
      );
      throw error;
    }
    // A message that the server has must not return to the composer to be sent again.
    showOutgoingMessage(record, 'delivered');
    return localPendingId;
  }
  await withUnloadWarning(returnToLiveTail(context));
  await withUnloadWarning(waitForPaint(conversationId));

  // The message is sent when all of them have finished.
  startUploads(conversationId, attachments, record.attachmentTransferIds);
  if (resolvesOnceStored) return localPendingId;
  await firstAttempt;
  await waitForPaint(conversationId);
  return localPendingId;
}

/** Returns what is needed to send a message, or null if the database has to be queried. */
function outboxItemOf(message: PendingOutgoingMessage): OutboxItem | null {
  const { conversationId, replyToMessageId } = message;
  if (!replyToMessageId) return { message, chat: null, replyToSenderId: null };
  const original = rowsOf(conversationId).find((row) => row.messageId === replyToMessageId);
  return original ? { message, chat: null, replyToSenderId: original.senderId } : null;
}

/** Messages whose uploads this process starts itself. */
const accountUploads = perAccount(() => new Set<string>());

/**
 * Starts uploads that were never recorded because the page closed right after the message was written. A
 * message whose file no longer exists then reports that.
 */
export function startMissingUploads(unsent: PendingOutgoingMessage[]): void {
  if (isDecoyMode()) return; // the transfers are hidden
  for (const { localPendingId, conversationId, attachments, attachmentTransferIds } of unsent) {
    const isUploadMissing = attachmentTransferIds.length > 0 && !accountUploads().has(localPendingId);
    if (isUploadMissing) startUploads(conversationId, attachments, attachmentTransferIds);
  }
}

async function findPending(conversationId: string, localPendingId: string) {
  const outbox = await listPendingOutgoing(conversationId);
  return outbox.find((record) => record.localPendingId === localPendingId);
}

export async function retrySend(
  { conversationId }: ConversationContext,
  localPendingId: string,
): Promise<void> {
  const record = await findPending(conversationId, localPendingId);
  if (!record) return;
  if (record.attachmentTransferIds.length > 0) {
    resumeDeferredTransfers(); // a manual retry does not wait for the next automatic one
    await updatePendingOutgoingStatus(localPendingId, 'pending', null, record.retryCount);
    const { transfers, retryUpload } = useAttachmentTransferStore.getState();
    for (const transferId of record.attachmentTransferIds) {
      const transfer = transfers[transferId];
      if (!transfer || transfer.status === 'in_progress') continue;
      const isUploaded = transfer.status === 'completed' && hasUploadResult(transfer);
      if (!isUploaded) void retryUpload(transferId);
    }
    await finishUploads(record.clientMessageId);
  } else if (record.sendStatus === 'failed') {
    await retryRejectedMessage(conversationId, localPendingId);
  } else {
    await sendPending(conversationId);
  }
}

export async function discardPendingMessage(conversationId: string, localPendingId: string): Promise<void> {
  await accountWrites().get(localPendingId); // otherwise it would still be stored and sent
  const record = await findPending(conversationId, localPendingId);
  const { cancelTransfer, dismissTransfer } = useAttachmentTransferStore.getState();
  const transferIds = record?.attachmentTransferIds ?? [];
  transferIds.forEach(cancelTransfer);
  // If there is no record, the message has just arrived.
  if (record?.sendStatus !== 'failed')
    await planDeletionOnArrival(conversationId, clientMessageIdOf(localPendingId));
  unstoredRowsOf(conversationId).delete(pendingRowKey(localPendingId));
  await deletePendingOutgoing(localPendingId);
  // Only now: a message that a full device cannot delete may be sent again, with its files.
  for (const transferId of transferIds) await dismissTransfer(transferId);
  await deleteRecalledMessages([conversationId]);
}

/** Discards all unsent messages of a chat that is being removed: sent later, they would bring it back. */
export async function discardAllPending(conversationId: string): Promise<void> {
  for (const { localPendingId } of await listPendingOutgoing(conversationId)) {
    await discardPendingMessage(conversationId, localPendingId);
  }
}

/**
 * A device that returns to a busy chat after months only then learns that a recalled message was delivered.
 */
const RECALL_TTL_MS = 365 * 24 * 3_600_000;

/** Cached, because it is checked with every message that arrives. */
const accountRecalls = perAccount(() => ({ recalls: null as ReturnType<typeof readRecalls> | null }));

const readRecalls = async () => new Set(await listMessagePlans('message_recall'));

/**
 * Plans the deletion of a message that was recalled while it was being sent: it may still be delivered, even
 * after a restart.
 */
async function planDeletionOnArrival(conversationId: string, clientMessageId: string): Promise<void> {
  const planId = `recall-${clientMessageId}`;
  await saveMessagePlan({ planId, kind: 'message_recall', conversationId, payload: { clientMessageId } });
  accountRecalls().recalls = null;
}

/**
 * Deletes for everyone the messages that the user recalled while they were being sent, but that were
 * delivered anyway.
 */
export async function deleteRecalledMessages(conversationIds: string[]): Promise<void> {
  const userId = ownUserId();
  const cache = accountRecalls();
  cache.recalls ??= readRecalls();
  const recalls = await cache.recalls;
  for (const recall of [...recalls]) {
    const { planId, conversationId, payload, createdAt } = recall;
    if (!userId || !conversationIds.includes(conversationId)) continue;
    const delivered = await getMessageByClientId(conversationId, userId, String(payload.clientMessageId));
    // biome-ignore lint/plugin: if dropped too early, the message would stay for everyone
    if (!delivered && Date.now() - Date.parse(createdAt) < RECALL_TTL_MS) continue;
    if (!recalls.delete(recall)) continue; // the next message has triggered the same deletion meanwhile
    if (delivered && !delivered.deletedAt) await deleteMessageAction(conversationId, delivered.messageId);
    // Only now: if the app ended in between, the message would stay for everyone.
    await deleteMessagePlan(planId);
  }
}
