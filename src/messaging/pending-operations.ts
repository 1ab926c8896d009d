/** Queues changes that could not reach the server, and sends them in order as soon as it accepts them. */
import { deleteStoredAttachment } from '@/api/attachments-api';
import { updateConversationPrefs } from '@/api/conversations-api';
import {
  deleteMessage,
  editMessage,
  getMessage,
  getMessages,
  removeMessageReaction,
  setMessageReaction,
} from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { createSignInGuard, isDecoyMode } from '@/core/current-account';
import { isAttachmentId } from '@/model/contents/attachments';
import { isPollKey, isVoteKey, POLL_CLOSED_KEY } from '@/model/poll-results';
import { acquireCrossTabLock, type CrossTabLock, withCrossTabLock } from '@/platform/cross-tab-lock';
import { randomUuid } from '@/platform/random';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { isDecoyConversationId } from '@/session/decoy-data';
import {
  type ChatPrefsChange,
  deleteDoneOperations,
  deletePendingOperation,
  enqueuePendingOperation,
  listPendingOperations,
  recordPendingOperationFailure,
} from '@/storage/pending-operations';
import type { NewPendingOperation, PendingOperation } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';
import { createEventHub } from '@/tools/event-hub';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { createRetry } from './retry';

const log = createDevLogger('pending-operations');

/**
 * Keyed by message or chat id. Two changes to the same item are never in flight together: the server would
 * keep the one that arrives last. A newer change removes the pending one before its turn ends.
 */
export const runInChangeOrder = createKeyedQueue();

const flushLater = createRetry(() => flushPendingOperations());

export type Change = Omit<NewPendingOperation, 'operationId' | 'dedupeKey'>;

/**
 * Returns the file of the message or option of its poll that a change is about; undefined for the message as
 * a whole.
 */
const getAttachmentId = ({ payload }: Pick<Change, 'payload'>) =>
  typeof payload?.attachmentId === 'string' ? payload.attachmentId : undefined;

/**
 * Returns the name of the lock that a tab holds while it sends a change. Other tabs wait for it, and then
 * find the change done.
 */
const lockName = (operationId: string) => `change-${operationId}`;

/**
 * Queued changes whose first request is made directly by this process; the queue skips them in the meantime.
 */
const firstAttempts = perAccount(
  () => new Map<string, CrossTabLock>(),
  (attempts) => {
    for (const lock of attempts.values()) lock.release();
  },
);

/** What a newer change to the same message makes obsolete. */
const REPLACED_KINDS: Partial<Record<PendingOperation['kind'], PendingOperation['kind'][]>> = {
  message_edit: ['message_edit'],
  reaction_set: ['reaction_set', 'reaction_clear'],
  reaction_clear: ['reaction_set', 'reaction_clear'],
  message_delete: ['message_edit', 'message_delete', 'reaction_set', 'reaction_clear'],
};

/**
 * Deletes the pending changes that this one replaces. `operationId` is its own entry, or null if there is
 * none. Later entries stay: they come from other tabs, and may replace it.
 */
async function deleteReplacedChanges(change: Change, operationId: string | null): Promise<void> {
  const attempts = firstAttempts();
  const pending = await listPendingOperations();
  const ownIndex = pending.findIndex((other) => other.operationId === operationId);
  // If its own entry no longer exists, nothing tells which entries are older, and none is deleted.
  const older = operationId === null ? pending : pending.slice(0, Math.max(ownIndex, 0));
  const isReplaced = (other: PendingOperation) =>
    other.targetId === change.targetId &&
    !attempts.has(other.operationId) &&
    REPLACED_KINDS[change.kind]?.includes(other.kind) &&
    (change.kind === 'message_delete' || getAttachmentId(other) === getAttachmentId(change));
  for (const other of older.filter(isReplaced)) await deletePendingOperation(other.operationId);
}

export interface QueuedChange {
  /**
   * The server has accepted the change: removes it and the older ones it replaces. Newer ones may be queued
   * by now.
   */
  confirm(): Promise<void>;
  /**
   * The server could not be reached: the change is sent with the rest of the queue. Resolves with false if
   * the device has not stored it.
   */
  sendLater(): Promise<boolean>;
  /**
   * If the change closes a poll that has pending votes, leaves it to the queue, which sends the votes first:
   * a closed poll refuses them. Resolves with false if the caller has to send the change.
   */
  sendAfterVotes(): Promise<boolean>;
  /** Removes the change after the server has refused it. */
  discard(): Promise<void>;
}

/** For changes in the decoy chats, which are never sent. */
export const DECOY_CHANGE: QueuedChange = {
  confirm: async () => {},
  sendLater: async () => true,
  sendAfterVotes: async () => true,
  discard: async () => {},
};

async function closesPollWithPendingVotes({ targetId, ...change }: Change): Promise<boolean> {
  if (getAttachmentId(change) !== POLL_CLOSED_KEY) return false;
  return (await listPendingOperations()).some(
    (other) => other.targetId === targetId && isVoteKey(getAttachmentId(other)),
  );
}

/**
 * Queues a change to a message before it is shown and sent, so that it survives a closed app or a lost
 * connection. A full device stores no entry, but the change is sent all the same.
 */
export function queueChange(change: Change): QueuedChange {
  if (isDecoyMode() || isDecoyConversationId(change.conversationId)) return DECOY_CHANGE;
  const operationId = randomUuid();
  const attempts = firstAttempts();
  const lock = acquireCrossTabLock(lockName(operationId));
  attempts.set(operationId, lock);
  const isStored = enqueuePendingOperation({ operationId, dedupeKey: operationId, ...change }).then(
    () => true,
    (error) => {
      log('queuing a change failed', { error: String(error) });
      return false;
    },
  );
  const deleteOlder = async () => deleteReplacedChanges(change, (await isStored) ? operationId : null);
  function releaseLock() {
    attempts.delete(operationId);
    lock.release();
  }
  async function removeFromQueue() {
    await isStored;
    await deletePendingOperation(operationId).finally(releaseLock);
  }
  async function leaveToQueue() {
    try {
      if (!(await isStored)) return false;
      await deleteOlder();
    } finally {
      releaseLock();
    }
    flushLater(0);
    return true;
  }
  return {
    discard: removeFromQueue,
    async confirm() {
      await deleteOlder();
      await removeFromQueue();
    },
    sendLater: leaveToQueue,
    async sendAfterVotes() {
      const mustWaitForVotes = await closesPollWithPendingVotes(change);
      const isQueued = mustWaitForVotes && (await leaveToQueue());
      if (isQueued) void flushPendingOperations();
      return isQueued;
    },
  };
}

async function queue(change: Change): Promise<void> {
  await queueChange(change).sendLater();
}

export const queueReactionSet = (conversationId: string, messageId: string, emoji: string) =>
  queue({ kind: 'reaction_set', conversationId, targetId: messageId, payload: { emoji } });

export const queueReactionClear = (conversationId: string, messageId: string) =>
  queue({ kind: 'reaction_clear', conversationId, targetId: messageId, payload: null });

export const queueMessageEdit = (conversationId: string, messageId: string, ciphertext: string) =>
  queue({ kind: 'message_edit', conversationId, targetId: messageId, payload: { ciphertext } });

/** Makes all other pending changes to the message obsolete. */
export const queueMessageDelete = (conversationId: string, messageId: string) =>
  queue({ kind: 'message_delete', conversationId, targetId: messageId, payload: null });

const prefsKey = (conversationId: string) => `prefs:${conversationId}`;

async function queuePrefs(
  conversationId: string,
  prefs: object,
  { mergePayload }: { mergePayload: boolean },
): Promise<void> {
  if (isDecoyConversationId(conversationId)) return; // otherwise it would be sent later, with the real ones
  await enqueuePendingOperation({
    operationId: randomUuid(),
    kind: 'conversation_prefs',
    dedupeKey: prefsKey(conversationId),
    conversationId,
    targetId: null,
    payload: { ...prefs },
    mergePayload,
  });
  flushLater(0);
}

export async function queueConversationPrefs(conversationId: string, prefs: ChatPrefsChange): Promise<void> {
  // Muting without an end replaces a mute that had one.
  const queuedPrefs = 'muted' in prefs ? { mutedUntil: undefined, ...prefs } : prefs;
  await queuePrefs(conversationId, queuedPrefs, { mergePayload: true });
}

async function sendPrefs(conversationId: string, { hiddenAfter, ...prefs }: ChatPrefsChange): Promise<void> {
  await updateConversationPrefs(conversationId, prefs);
  if (!hiddenAfter) return;
  // A message may have arrived before the server received the request to hide the chat.
  const { messages } = await getMessages(conversationId, { limit: 1 });
  const hasNewerMessage = messages.some(({ sequence }) => BigInt(sequence) > BigInt(hiddenAfter));
  if (hasNewerMessage) await updateConversationPrefs(conversationId, { hidden: false });
}

let savedPrefsCount = 0;

/** Returns how often settings were saved here. Lists requested before the last save are outdated. */
export const countSavedPrefs = () => savedPrefsCount;

/**
 * Changes a chat's settings on the server, now or as soon as it can be reached. Rejects if the server
 * refuses.
 */
export function saveConversationPrefs(conversationId: string, prefs: ChatPrefsChange): Promise<void> {
  if (isDecoyMode()) return Promise.resolve(); // changes to decoy chats are never sent
  const checkSignIn = createSignInGuard();
  return runInChangeOrder(conversationId, async () => {
    checkSignIn();
    // The app may be closed during the request. A full device stores no entry.
    const storing = queueConversationPrefs(conversationId, prefs).then(
      () => true,
      () => false,
    );
    const failure = await sendPrefs(conversationId, prefs).then(
      () => null,
      (error) => ({ error }),
    );
    const isStored = await storing;
    checkSignIn();
    const hasServerDecided = failure === null || !isRetriableRequestFailure(failure.error);
    if (hasServerDecided) await deletePendingPrefs(conversationId, prefs);
    if (failure && (hasServerDecided || !isStored)) throw failure.error;
    savedPrefsCount += 1;
  });
}

/** Drops the pending values of these settings once the server has accepted or refused newer ones. */
async function deletePendingPrefs(conversationId: string, newer: ChatPrefsChange): Promise<void> {
  const pending = (await listPendingOperations()).find(
    ({ dedupeKey }) => dedupeKey === prefsKey(conversationId),
  );
  if (!pending) return;
  const isReplaced = (name: string) => name in newer || (name === 'mutedUntil' && 'muted' in newer);
  const pendingPrefs = Object.entries(pending.payload ?? {});
  const remainingPrefs = pendingPrefs.filter(([name]) => !isReplaced(name));
  if (remainingPrefs.length === pendingPrefs.length) return;
  if (remainingPrefs.length === 0) await deletePendingOperation(pending.operationId);
  else await queuePrefs(conversationId, Object.fromEntries(remainingPrefs), { mergePayload: false });
}

const accountFlush = perAccount(() => ({
  isRunning: false,
  /** By change, failures that a full device could not record. */
  unrecordedFailures: new Map<string, number>(),
}));

const countFailures = ({ operationId, attemptCount }: PendingOperation) =>
  attemptCount + (accountFlush().unrecordedFailures.get(operationId) ?? 0);

/** Returns the id of the message or chat that is changed. */
const getItemId = ({ targetId, conversationId }: PendingOperation) => targetId ?? conversationId;

/** After this many failures of a change, later changes to its message go ahead. */
const MAX_BLOCKING_FAILURES = 3;

/**
 * Leaves out changes that wait for an older one to the same message. Changes to a poll always keep their
 * order: a closed poll accepts no more votes.
 */
function withoutBlocked(pending: PendingOperation[]): PendingOperation[] {
  const blockedIds = new Set<string>();
  return pending.filter((operation) => {
    const itemId = getItemId(operation);
    const pollId = isPollKey(getAttachmentId(operation)) ? `${itemId} poll` : null;
    if (blockedIds.has(itemId) || (pollId && blockedIds.has(pollId))) return false;
    if (countFailures(operation) < MAX_BLOCKING_FAILURES) blockedIds.add(itemId);
    if (pollId) blockedIds.add(pollId);
    return true;
  });
}

/**
 * Sends pending changes, oldest first, until one fails. It is then unclear whether the server is down or will
 * never accept this change, so the next attempt, after a pause, starts with the change that has failed least
 * often. A server that is down gets one request per attempt, and a change that never succeeds delays those to
 * other messages by one pause.
 */
export async function flushPendingOperations(): Promise<void> {
  const flush = accountFlush();
  if (flush.isRunning) return;
  flush.isRunning = true;
  const attempts = firstAttempts();
  // Read again each time: a change may have been replaced while the previous one was in flight.
  const findNext = async () => {
    const pending = (await listPendingOperations()).filter(({ operationId }) => !attempts.has(operationId));
    return withoutBlocked(pending).sort((one, other) => countFailures(one) - countFailures(other))[0];
  };
  try {
    await deleteDoneOperations();
    for (let operation = await findNext(); operation; operation = await findNext()) {
      if (flush !== accountFlush()) return; // this change is sent by the next user's own flush
      if (!(await sendInOrder(operation))) break;
    }
  } catch (error) {
    log('reading the queue failed', { error: String(error) }); // the next attempt retries
  } finally {
    flush.isRunning = false;
  }
}

const rejections = createEventHub<{ refused: PendingOperation }>('pending-operations');

/** Fires when the server refuses a pending change that was already shown as done. */
export const onQueuedChangeRejected = (listener: (operation: PendingOperation) => void) =>
  rejections.on('refused', listener);

/** Returns false if the change has to be retried. */
async function sendInOrder(pending: PendingOperation): Promise<boolean> {
  const { operationId } = pending;
  const sendIfPending = async () => {
    const operation = (await listPendingOperations()).find((other) => other.operationId === operationId);
    return operation ? send(operation) : true;
  };
  // The lock comes first. A tab holds the lock on its own change while that change waits for its turn on the
  // message: two tabs that took the turn first would wait for each other's lock.
  return withCrossTabLock(lockName(operationId), () => runInChangeOrder(getItemId(pending), sendIfPending));
}

async function send(operation: PendingOperation): Promise<boolean> {
  const { operationId, kind, targetId } = operation;
  const { unrecordedFailures } = accountFlush();
  try {
    await perform(operation);
  } catch (error) {
    // Behind the decoy PIN, a refused change to a message cannot be undone, so it waits for the real chats.
    const mustWait = targetId !== null && isDecoyMode();
    if (mustWait || isRetriableRequestFailure(error)) {
      flushLater(countFailures(operation) + 1);
      await recordPendingOperationFailure(operationId, String(error)).catch(() => {
        unrecordedFailures.set(operationId, (unrecordedFailures.get(operationId) ?? 0) + 1);
      });
      return false;
    }
    log('the server rejected a change', { kind, error: String(error) });
    await deletePendingOperation(operationId);
    rejections.emit('refused', operation);
    return true;
  }
  await deleteReplacedChanges(operation, operationId);
  await deletePendingOperation(operationId);
  return true;
}

/**
 * Returns what is left to do of a change, since the message may have changed in the meantime. Set by the
 * message store, which can decrypt it.
 */
let rebaseChange = async ({ payload }: PendingOperation) => payload;

export function setChangeRebaser(rebase: typeof rebaseChange) {
  rebaseChange = rebase;
}

async function perform(operation: PendingOperation): Promise<void> {
  const { kind, conversationId, targetId } = operation;
  const payload = await rebaseChange(operation);
  if (kind === 'conversation_prefs') {
    await sendPrefs(conversationId, payload ?? {});
    return;
  }
  if (!targetId) return;
  const attachmentId = getAttachmentId(operation);
  if (kind === 'reaction_set')
    await setMessageReaction(conversationId, targetId, String(payload?.emoji), attachmentId);
  else if (kind === 'reaction_clear') await removeMessageReaction(conversationId, targetId, attachmentId);
  else if (kind === 'message_edit') await editMessage(conversationId, targetId, String(payload?.ciphertext));
  else if (kind === 'message_delete')
    await deleteMessageWithFiles(conversationId, targetId, (payload?.files as string[] | undefined) ?? []);
}

/** Deletes a message for everyone, and then its files from the server. */
export async function deleteMessageWithFiles(
  conversationId: string,
  messageId: string,
  fileIds: string[],
  onMessageDeleted = () => {},
) {
  const deleteFiles = async () => {
    // A message may contain invalid ids. Deleting those would fail forever.
    const deletions = await Promise.allSettled(fileIds.filter(isAttachmentId).map(deleteStoredAttachment));
    const errors = deletions.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
    if (errors.length > 0) log('deleting the files of a message failed', { messageId, errors });
    const retriable = errors.find(isRetriableRequestFailure);
    if (retriable) throw retriable; // the whole deletion is repeated
  };
  try {
    await deleteMessage(conversationId, messageId);
  } catch (error) {
    // An earlier attempt may have deleted it. If the user has left the chat, it stays there with its files.
    const isMissing = error instanceof ApiError && error.status === 404;
    if (isMissing && (await getMessage(conversationId, messageId)).deletedAt) await deleteFiles();
    throw error;
  }
  onMessageDeleted();
  await deleteFiles();
}
