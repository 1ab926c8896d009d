/**
 * Keeps written messages until the server has them, and sends them in the order they were written. The decoy
 * PIN hides the chats but does not stop this; signing out does.
 */
import { perAccount } from '@/core/account-store';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { prefetchSendKey } from '@/crypto/writing-keys';
import { createRetry } from '@/messaging/retry';
import { pendingRowKey } from '@/model/row-keys';
import { acquireCrossTabLock } from '@/platform/cross-tab-lock';
import { getAccountDb } from '@/storage/local-db';
import {
  listAllUnsentPendingOutgoing,
  type OutboxItem,
  readNextOutboxItem,
  storePendingThread,
} from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { updateTimeline } from '../timeline/timelines';
import { deliverMessage } from './deliver';

const log = createDevLogger('message-store');

const scheduleRetry = createRetry(() => flushPendingOutgoing({ includesRefused: false }));

interface Sender {
  /** Something was written or retried after the current pass had read the outbox. */
  shouldRunAgain: boolean;
  done: Promise<void>;
}

const accountOutbox = perAccount(() => ({
  senders: new Map<string, Sender>(),
  /** Refused messages to be retried once. */
  refusedToRetry: new Set<string>(),
  /**
   * Messages of this process that have not been tried yet, with a callback for whether the server accepted
   * them.
   */
  untried: new Map<string, (isAccepted: boolean) => void>(),
  /** Chats without pending messages. */
  emptyChatIds: new Set<string>(),
  /** By message, a promise for a thread that is being created for it. A restart ends the wait, too. */
  pendingThreads: new Map<string, Promise<void>>(),
  /** By chat, when the user was last known to be typing. */
  preparedAt: new Map<string, number>(),
  isFlushing: false,
  shouldFlushAgain: false,
  /** The next flush also sends the messages that the server has refused. */
  shouldRetryRefused: false,
}));

/** Sending is prepared again after this time, before the chat's keys count as outdated. */
const PREPARATION_MS = 10_000;

/**
 * Sends the pending messages of a chat, oldest first; a temporary failure holds back all that were written
 * later, but not for good. Other tabs share the outbox, so it is read only after `lockAcquired`. `first` need
 * not be read and is sent immediately: if another tab finds it there meanwhile, the server accepts it only
 * once.
 */
async function sendQueue(
  conversationId: string,
  first: OutboxItem | null,
  lockAcquired: Promise<void>,
): Promise<void> {
  const { refusedToRetry, untried, pendingThreads, emptyChatIds } = accountOutbox();
  emptyChatIds.delete(conversationId);
  const attemptedIds: string[] = [];
  let isEmpty = true;
  let knownItem = first;
  for (;;) {
    // Requested before the outbox is read; otherwise the message would wait for both in turn.
    const device = ensureDeviceRegistered();
    device.catch(() => {}); // `deliverMessage` handles the error
    let outboxItem = knownItem;
    knownItem = null;
    if (!outboxItem) {
      await lockAcquired;
      const retriedIds = [...refusedToRetry];
      outboxItem = await readNextOutboxItem(conversationId, { attemptedIds, retriedIds });
    }
    if (!outboxItem) {
      if (isEmpty) emptyChatIds.add(conversationId);
      return;
    }
    const { localPendingId, retryCount: failures } = outboxItem.message;
    const pendingThread = pendingThreads.get(localPendingId);
    if (pendingThread) {
      await pendingThread;
      continue;
    }
    attemptedIds.push(localPendingId);
    refusedToRetry.delete(localPendingId);
    const reportAttempt = untried.get(localPendingId);
    untried.delete(localPendingId);
    const retryCount = reportAttempt ? 0 : failures + 1;
    const outcome = await deliverMessage(outboxItem, device, retryCount);
    reportAttempt?.(outcome === 'accepted');
    if (outcome === 'deferred' || outcome === 'overtaken') scheduleRetry(retryCount);
    if (outcome === 'deferred') return;
    if (outcome === 'overtaken') isEmpty = false;
  }
}

/** Runs one sender per chat, also across tabs. Messages written meanwhile are sent afterwards. */
export function sendPending(conversationId: string, first: OutboxItem | null = null): Promise<void> {
  const { senders } = accountOutbox();
  const running = senders.get(conversationId);
  if (running) {
    running.shouldRunAgain = true;
    return running.done;
  }
  const sender: Sender = { shouldRunAgain: false, done: Promise.resolve() };
  senders.set(conversationId, sender);
  const run = async () => {
    const lock = acquireCrossTabLock(`outbox-${conversationId}`);
    try {
      await sendQueue(conversationId, first, lock.acquired);
      while (sender.shouldRunAgain) {
        sender.shouldRunAgain = false;
        await sendQueue(conversationId, null, lock.acquired);
      }
    } catch (error) {
      log('reading the outbox failed', { conversationId, error });
    } finally {
      lock.release();
      senders.delete(conversationId);
    }
  };
  sender.done = run();
  return sender.done;
}

/**
 * Holds a message until its thread has been created; if that fails, it is sent without one. Later messages
 * wait behind it.
 */
export function holdForThread(
  conversationId: string,
  localPendingId: string,
  threadCreation: Promise<string | null>,
) {
  const { pendingThreads } = accountOutbox();
  const assignThread = async () => {
    try {
      const threadId = await threadCreation;
      if (!threadId) return;
      const key = pendingRowKey(localPendingId);
      updateTimeline(conversationId, ({ rows }) => ({
        // Before storing it, so that the message appears in the thread as soon as the thread does.
        rows: rows.map((row) => (row.key === key ? { ...row, threadId } : row)),
      }));
      await storePendingThread(localPendingId, threadId);
    } catch (error) {
      log('assigning a message to its thread failed', { localPendingId, error });
    } finally {
      pendingThreads.delete(localPendingId);
    }
  };
  pendingThreads.set(localPendingId, assignThread());
}

/** Call while the user is typing: requests in advance what a message needs to be sent immediately. */
export function prepareToSend(conversationId: string): void {
  const { preparedAt, emptyChatIds } = accountOutbox();
  if (!isOver(preparedAt.get(conversationId) ?? 0, PREPARATION_MS)) return;
  preparedAt.set(conversationId, Date.now());
  if (!emptyChatIds.has(conversationId)) void sendPending(conversationId);
  void prefetchSendKey(conversationId, PREPARATION_MS);
}

/**
 * Resolves when the message has been tried once, or has to wait for an older one; true if the server has it.
 * If nothing else is pending it is sent immediately: after a key press, results from the database only arrive
 * with the next frames.
 */
export function sendNewMessage(
  { conversationId, localPendingId }: PendingOutgoingMessage,
  outboxItem: OutboxItem | null,
): Promise<boolean> {
  const { untried, emptyChatIds, senders, pendingThreads } = accountOutbox();
  const firstAttempt = new Promise<boolean>((resolve) => {
    untried.set(localPendingId, resolve);
  });
  const isNext =
    emptyChatIds.has(conversationId) && !senders.has(conversationId) && !pendingThreads.has(localPendingId);
  const sending = sendPending(conversationId, isNext ? outboxItem : null);
  return Promise.race([firstAttempt, sending.then(() => false)]);
}

export async function retryRejectedMessage(conversationId: string, localPendingId: string): Promise<void> {
  accountOutbox().refusedToRetry.add(localPendingId);
  await sendPending(conversationId);
}

/** Sends every unsent message that needs no upload, by default also those that the server has refused. */
export async function flushPendingOutgoing({ includesRefused = true } = {}): Promise<void> {
  const outbox = accountOutbox();
  if (useAuthStore.getState().status !== 'authenticated') return;
  outbox.shouldRetryRefused ||= includesRefused;
  if (outbox.isFlushing) {
    outbox.shouldFlushAgain = true;
    return;
  }
  outbox.shouldFlushAgain = false;
  outbox.isFlushing = true;
  try {
    const unsent = (await listAllUnsentPendingOutgoing(getAccountDb())).filter(
      (record) => record.attachmentTransferIds.length === 0,
    );
    for (const record of unsent) {
      if (outbox.shouldRetryRefused && record.sendStatus === 'failed')
        outbox.refusedToRetry.add(record.localPendingId);
    }
    outbox.shouldRetryRefused = false;
    const chatIds = new Set(unsent.map((record) => record.conversationId));
    await Promise.all([...chatIds].map((conversationId) => sendPending(conversationId)));
  } catch (error) {
    log('reading unsent messages failed', { error });
  } finally {
    outbox.isFlushing = false;
    if (outbox.shouldFlushAgain) void flushPendingOutgoing({ includesRefused: false });
  }
}
