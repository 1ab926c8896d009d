import { perAccount } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { clientMessageIdOf, localPendingIdOf, pendingRowKey } from '@/model/row-keys';
import type { ConversationContext, MessageRow, SendOptions } from '@/model/types/timeline';
import { randomUuid } from '@/platform/random';
import { deleteMessagePlan, keepMessagePlan, listMessagePlans } from '@/storage/message-plans';
import {
  type Departure,
  deletePendingOutgoing,
  getMessageByClientId,
  listPendingOutgoing,
  updatePendingOutgoingStatus,
  upsertPendingOutgoing,
} from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import { resumeDeferredTransfers, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { unsavedUntil } from '../../unsaved-work';
import { justWritten } from '../arriving/arrival-marks';
import { deleteMessageAction } from '../changing/deletions';
import { aheadOf } from '../timeline/ahead';
import { newestDelivered, toRowFromPending } from '../timeline/rows';
import { returnToLiveTail } from '../timeline/stored-tail';
import { isPainted, rowsOf, updateAhead } from '../timeline/timelines';
import { finishUploads, hasUploadResult, startUploads, uploadIdOf } from './attachments';
import type { KeptOptions } from './kept-options';
import { holdForThread, sendFirstTime, sendPending, sendRefusedAgain } from './outbox';

export interface MessageSendOptions extends SendOptions {
  /** Chosen by the caller who must find the message again after a restart. */
  clientMessageId?: string;
  /** Answer as soon as the device keeps the message, not after the first try to deliver it. */
  isKeptEnough?: boolean;
  /** A thread that is still being made for the message; null if nothing comes of it. */
  threadInMaking?: Promise<string | null>;
}

let lastCreation = 0;

/**
 * By the server's clock: a refused text stands among its messages. This device may be hours off, and not know it yet, so
 * no text is older than what its writer had before him. Two written within one millisecond keep their order.
 */
function creationTime(conversationId: string): string {
  const rows = rowsOf(conversationId);
  const before = [rows[0], newestDelivered(rows)].map((row) => Date.parse(row?.createdAt ?? '') || 0);
  lastCreation = Math.max(serverNow(), lastCreation + 1, ...before);
  return new Date(lastCreation).toISOString();
}

/** Messages that the device still writes. */
const accountWriting = perAccount(() => new Map<string, Promise<void>>());

/** Promises to wait for: a text for which nothing has to be fetched is on its way after some 25. */
const TURNS_TO_LEAVE = 50;

/**
 * Lets the request leave before React draws the list with the new message, which takes longer. The browser paints only once
 * all these promises have had their turns, so the bubble is seen no later.
 */
async function letLeave() {
  for (let turn = 0; turn < TURNS_TO_LEAVE; turn += 1) await null;
}

/** A message that the device does not have yet. */
export function showAhead(record: PendingOutgoingMessage, sendStatus: MessageRow['sendStatus']): void {
  const row = { ...toRowFromPending(record, ownUserId()), sendStatus };
  justWritten.add(record.clientMessageId);
  updateAhead(record.conversationId, (ahead) => void ahead.set(row.key, { row }), { create: true });
}

/** The id of the pending record; null for made-up chats, which have none. */
export async function sendMessage(
  context: ConversationContext,
  text: string,
  replyToMessageId: string | null = null,
  forwardedFromSenderId: string | null = null,
  attachments: OutgoingAttachment[] = [],
  options: MessageSendOptions = {},
): Promise<string | null> {
  const { conversationId } = context;
  const createdAt = creationTime(conversationId);
  const { threadId = null, clientMessageId = randomUuid(), isKeptEnough, threadInMaking, ...kept } = options;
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
    optionsJson: JSON.stringify({ ...kept, forwardedFromSenderId } satisfies KeptOptions),
    contentText: null,
  };
  if (attachments.length > 0) accountUploads().add(localPendingId);
  const stored = upsertPendingOutgoing(record);
  const writing = accountWriting();
  const isWritten = stored
    .catch(() => {}) // told below
    .then(() => void writing.delete(localPendingId));
  writing.set(localPendingId, isWritten);
  if (threadInMaking) holdForThread(conversationId, localPendingId, threadInMaking);
  const firstTry = attachments.length > 0 ? null : sendFirstTime(record, departureOf(record));
  if (firstTry) await letLeave();
  showAhead(record, 'writing');
  // Until their uploads begin, files lie nowhere but in the page.
  const untilDone = <T>(work: Promise<T>) => (attachments.length > 0 ? unsavedUntil(work) : work);
  try {
    await untilDone(stored);
  } catch (error) {
    // It has left meanwhile: a text that the server has must not come back to be sent again.
    if (!(await firstTry)) {
      updateAhead(conversationId, (ahead) => void ahead.delete(pendingRowKey(localPendingId)));
      throw error;
    }
    showAhead(record, 'delivered');
    return localPendingId;
  }
  await untilDone(returnToLiveTail(context));
  await untilDone(isPainted(conversationId));

  // The message follows when all of them have ended.
  startUploads(conversationId, attachments, record.attachmentTransferIds);
  if (isKeptEnough) return localPendingId;
  await firstTry;
  await isPainted(conversationId);
  return localPendingId;
}

/** What must be known of a text when it leaves; null if the device has to be asked. */
function departureOf(message: PendingOutgoingMessage): Departure | null {
  const { conversationId, replyToMessageId } = message;
  if (!replyToMessageId) return { message, chat: null, repliedTo: null };
  const answered = rowsOf(conversationId).find((row) => row.messageId === replyToMessageId);
  return answered ? { message, chat: null, repliedTo: answered.senderId } : null;
}

/** Messages whose uploads this run of the app begins by itself. */
const accountUploads = perAccount(() => new Set<string>());

/** The page may have ended between a message and the records of its uploads. One whose file is gone then says so. */
export function startLostUploads(unsent: PendingOutgoingMessage[]): void {
  if (isDecoyMode()) return; // the transfers are hidden
  for (const { localPendingId, conversationId, attachments, attachmentTransferIds } of unsent) {
    const isLeft = attachmentTransferIds.length > 0 && !accountUploads().has(localPendingId);
    if (isLeft) startUploads(conversationId, attachments, attachmentTransferIds);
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
    resumeDeferredTransfers(); // who asks again does not wait for the next try
    await updatePendingOutgoingStatus(localPendingId, 'pending', null, record.retryCount);
    const { transfers, retryUpload } = useAttachmentTransferStore.getState();
    for (const transferId of record.attachmentTransferIds) {
      const transfer = transfers[transferId];
      if (!transfer || transfer.status === 'in_progress') continue;
      if (transfer.status !== 'completed' || !hasUploadResult(transfer)) void retryUpload(transferId);
    }
    await finishUploads(record.clientMessageId);
  } else if (record.sendStatus === 'failed') {
    await sendRefusedAgain(conversationId, localPendingId);
  } else {
    await sendPending(conversationId);
  }
}

export async function discardPendingMessage(conversationId: string, localPendingId: string): Promise<void> {
  await accountWriting().get(localPendingId); // else it would be written, and sent, after all
  const record = await findPending(conversationId, localPendingId);
  const { cancelTransfer, dismissTransfer } = useAttachmentTransferStore.getState();
  const transferIds = record?.attachmentTransferIds ?? [];
  transferIds.forEach(cancelTransfer);
  // Without a record it has just arrived.
  if (record?.sendStatus !== 'failed')
    await deleteOnArrival(conversationId, clientMessageIdOf(localPendingId));
  aheadOf(conversationId).delete(pendingRowKey(localPendingId));
  await deletePendingOutgoing(localPendingId);
  // Not before: what a full device cannot take back may be sent again, with its files.
  for (const transferId of transferIds) await dismissTransfer(transferId);
  await deleteRecalled([conversationId]);
}

/** The chat goes: what waits here would leave later and bring it back. */
export async function discardAllPending(conversationId: string): Promise<void> {
  for (const { localPendingId } of await listPendingOutgoing(conversationId)) {
    await discardPendingMessage(conversationId, localPendingId);
  }
}

/** Whoever comes back to a busy chat after months hears only then that a message which was taken back has arrived. */
const RECALL_MS = 365 * 24 * 3_600_000;

/** Read once, since it is looked at with every message that comes. */
const accountRecalls = perAccount(() => ({ waiting: null as ReturnType<typeof readRecalls> | null }));

const readRecalls = async () => new Set(await listMessagePlans('message_recall'));

/** A message taken back while it was on its way may arrive all the same, also at a later start. */
async function deleteOnArrival(conversationId: string, clientMessageId: string): Promise<void> {
  const planId = `recall-${clientMessageId}`;
  await keepMessagePlan({ planId, kind: 'message_recall', conversationId, payload: { clientMessageId } });
  accountRecalls().waiting = null;
}

/** Deletes for everybody what the user took back while it was being sent, and has arrived all the same. */
export async function deleteRecalled(conversationIds: string[]): Promise<void> {
  const userId = ownUserId();
  const known = accountRecalls();
  known.waiting ??= readRecalls();
  const waiting = await known.waiting;
  for (const recall of [...waiting]) {
    const { planId, conversationId, payload, createdAt } = recall;
    if (!userId || !conversationIds.includes(conversationId)) continue;
    const arrived = await getMessageByClientId(conversationId, userId, String(payload.clientMessageId));
    // biome-ignore lint/plugin: given up too early, it would stay with everybody
    if (!arrived && Date.now() - Date.parse(createdAt) < RECALL_MS) continue;
    if (!waiting.delete(recall)) continue; // the next message has come meanwhile, and asked for the same
    if (arrived && !arrived.deletedAt) await deleteMessageAction(conversationId, arrived.messageId);
    await deleteMessagePlan(planId); // not before, or an end in between would leave the message to everybody
  }
}
