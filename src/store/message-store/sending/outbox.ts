import { perAccount } from '@/core/account-store';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { lookUpSendKey } from '@/crypto/writing-keys';
import { createRetry } from '@/messaging/retry';
import { pendingRowKey } from '@/model/row-keys';
import { takeTurn } from '@/platform/cross-tab-lock';
import { getAccountDb } from '@/storage/local-db';
import {
  type Departure,
  listAllUnsentPendingOutgoing,
  readNextDeparture,
  storePendingThread,
} from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { updateTimeline } from '../timeline/timelines';
import { deliver } from './deliver';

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
  /** Messages of this run of the app that were not tried yet, and whom to tell whether the server took them. */
  untried: new Map<string, (isAccepted: boolean) => void>(),
  /** Chats in which nothing waits. */
  emptied: new Set<string>(),
  /** By message, the end of the wait for a thread that is being made for it. A restart ends it, too. */
  threadsInMaking: new Map<string, Promise<void>>(),
  /** By chat, when somebody last began to write, or still wrote. */
  preparedAt: new Map<string, number>(),
  isFlushing: false,
  flushAgain: false,
}));

/** After this time it is prepared again, before the chat's keys count as old. */
const PREPARATION_MS = 10_000;

/**
 * Sends what waits in a chat, the oldest text first; a temporary failure holds all that were written later. Other tabs have
 * the same outbox, so it is read only when `turn` has come. `first` need not be read, and leaves at once: should another tab
 * find it there meanwhile, the server takes it once.
 */
async function sendWaiting(
  conversationId: string,
  first: Departure | null,
  turn: Promise<void>,
): Promise<void> {
  const { retryRefused, untried, threadsInMaking, emptied } = accountWork();
  emptied.delete(conversationId);
  const tried: string[] = [];
  for (let atHand = first; ; atHand = null) {
    // Asked for before the outbox is read, or the message would wait for one after the other.
    const device = ensureDeviceRegistered();
    device.catch(() => {}); // `deliver` hears of it
    if (!atHand) await turn;
    const departure =
      atHand ?? (await readNextDeparture(conversationId, { tried, triedAgain: [...retryRefused] }));
    if (!departure) {
      emptied.add(conversationId);
      return;
    }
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
    const outcome = await deliver(departure, device, retryCount);
    tellTried?.(outcome === 'accepted');
    if (outcome === 'waits') return sendLater(retryCount);
  }
}

/** One sender for each chat, also among tabs: what comes while it works is sent behind. */
export function sendPending(conversationId: string, first: Departure | null = null): Promise<void> {
  const { senders } = accountWork();
  const running = senders.get(conversationId);
  if (running) {
    running.again = true;
    return running.done;
  }
  const sender: Sender = { again: false, done: Promise.resolve() };
  senders.set(conversationId, sender);
  const work = async () => {
    const turn = takeTurn(`outbox-${conversationId}`);
    try {
      await sendWaiting(conversationId, first, turn.hasCome);
      while (sender.again) {
        sender.again = false;
        await sendWaiting(conversationId, null, turn.hasCome);
      }
    } catch (error) {
      log('outbox not read', { conversationId, error });
    } finally {
      turn.end();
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
      const key = pendingRowKey(localPendingId);
      updateTimeline(conversationId, ({ rows }) => ({
        rows: rows.map((row) => (row.key === key ? { ...row, threadId } : row)), // at once with the thread itself
      }));
      await storePendingThread(localPendingId, threadId);
    } catch (error) {
      log('message left without its thread', { localPendingId, error });
    } finally {
      threadsInMaking.delete(localPendingId);
    }
  };
  threadsInMaking.set(localPendingId, join());
}

/** Somebody writes: what a text needs to leave at once is asked for while he does. */
export function prepareToSend(conversationId: string): void {
  const { preparedAt, emptied } = accountWork();
  if (!isOver(preparedAt.get(conversationId) ?? 0, PREPARATION_MS)) return;
  preparedAt.set(conversationId, Date.now());
  if (!emptied.has(conversationId)) void sendPending(conversationId);
  void lookUpSendKey(conversationId, PREPARATION_MS);
}

/**
 * Ends when the message has been tried once, or has to wait for an older one; true when the server has it. Where nothing
 * else waits it leaves at once: after a key press the device's answers come only with the next frames.
 */
export function sendFirstTime(
  { conversationId, localPendingId }: PendingOutgoingMessage,
  departure: Departure | null,
): Promise<boolean> {
  const { untried, emptied, senders, threadsInMaking } = accountWork();
  const tried = new Promise<boolean>((resolve) => {
    untried.set(localPendingId, resolve);
  });
  const isNext =
    emptied.has(conversationId) && !senders.has(conversationId) && !threadsInMaking.has(localPendingId);
  const sending = sendPending(conversationId, isNext ? departure : null);
  return Promise.race([tried, sending.then(() => false)]);
}

export async function sendRefusedAgain(conversationId: string, localPendingId: string): Promise<void> {
  accountWork().retryRefused.add(localPendingId);
  await sendPending(conversationId);
}

/** Sends every unsent message that needs no upload. */
export async function flushPendingOutgoing(): Promise<void> {
  const work = accountWork();
  if (useAuthStore.getState().status !== 'authenticated') return;
  work.flushAgain = work.isFlushing;
  if (work.isFlushing) return;
  work.isFlushing = true;
  try {
    const unsent = (await listAllUnsentPendingOutgoing(getAccountDb())).filter(
      (record) => record.attachmentTransferIds.length === 0,
    );
    for (const record of unsent) {
      if (record.sendStatus === 'failed') work.retryRefused.add(record.localPendingId);
    }
    const chats = new Set(unsent.map((record) => record.conversationId));
    await Promise.all([...chats].map((conversationId) => sendPending(conversationId)));
  } catch (error) {
    log('unsent messages not read', { error });
  } finally {
    work.isFlushing = false;
    if (work.flushAgain) void flushPendingOutgoing();
  }
}
