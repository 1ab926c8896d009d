import { perAccount } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { createRetry } from '@/messaging/retry';
import { pendingRowKey } from '@/model/row-keys';
import { listAllUnsentPendingOutgoing, readNextDeparture, storePendingThread } from '@/storage/messages';
import { useAuthStore } from '@/store/auth-store';
import { deliver } from './deliver';
import { updateRow } from './timelines';

/**
 * What was written waits here until the server has it, and leaves in the order of writing. The decoy PIN hides the chats
 * and stops nothing of this; with the account it ends.
 */

const log = createDevLogger('message-store');

const sendLater = createRetry(() => flushPendingOutgoing());

interface Sender {
  /** Something was written or retried after the running pass had read the outbox. */
  again: boolean;
  done: Promise<void>;
}

const accountWork = perAccount(() => ({
  senders: new Map<string, Sender>(),
  /** Refused messages that are to be tried once more. */
  retryRefused: new Set<string>(),
  /** Messages of this run of the app that were not tried yet, and whom to tell when they were. */
  untried: new Map<string, () => void>(),
  /** By message, the end of the wait for a thread that is being made for it. A restart ends it, too. */
  threadsInMaking: new Map<string, Promise<void>>(),
  isFlushing: false,
}));

/** Sends what waits in a chat, the oldest text first; a temporary failure holds all that were written later. */
async function sendWaiting(conversationId: string): Promise<void> {
  const { retryRefused, untried, threadsInMaking } = accountWork();
  const tried: string[] = [];
  for (;;) {
    // Asked together with what leaves: each wait counts until it has left.
    const device = ensureDeviceRegistered();
    device.catch(() => {}); // the message fails for it
    const departure = await readNextDeparture(conversationId, { tried, triedAgain: [...retryRefused] });
    if (!departure) return;
    const { localPendingId, retryCount: failures } = departure.message;
    const threadInMaking = threadsInMaking.get(localPendingId);
    if (threadInMaking) {
      await threadInMaking;
      continue;
    }
    tried.push(localPendingId);
    retryRefused.delete(localPendingId);
    const tellTried = untried.get(localPendingId);
    untried.delete(localPendingId);
    const retryCount = tellTried ? 0 : failures + 1;
    const isDone = await deliver(departure, device, retryCount);
    tellTried?.();
    if (!isDone) return sendLater(retryCount);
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

/** The message leaves for the thread as soon as that is made, or without one. Others wait behind it. */
export function holdForThread(conversationId: string, localPendingId: string, made: Promise<string | null>) {
  const { threadsInMaking } = accountWork();
  const join = async () => {
    try {
      const threadId = await made;
      if (!threadId) return;
      updateRow(conversationId, pendingRowKey(localPendingId), { threadId }); // at once with the thread itself
      await storePendingThread(localPendingId, threadId);
    } catch (error) {
      log('message left without its thread', { localPendingId, error });
    } finally {
      threadsInMaking.delete(localPendingId);
    }
  };
  threadsInMaking.set(localPendingId, join());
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
