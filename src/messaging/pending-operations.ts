import { updateConversationPrefs } from '@/api/conversations-api';
import {
  deleteMessage,
  editMessage,
  getMessages,
  removeMessageReaction,
  setMessageReaction,
} from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { isDecoyMode, signInGuard } from '@/core/this-account';
import { isPollKey, isVoteKey, POLL_CLOSED_KEY } from '@/model/poll-results';
import { type Turn, takeTurn, withCrossTabLock } from '@/platform/cross-tab-lock';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from '@/session/api-client';
import { isDecoyConversationId } from '@/session/decoy-data';
import {
  type ChatWishes,
  deleteLeftOperations,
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

/** Changes that could not reach the server wait here and follow in their order, as soon as it takes them. */

/**
 * By the id of a message or chat. Two changes of one thing never travel at once: the server would keep the one that
 * arrives last. Whoever sends a newer change removes the waiting one before his turn ends.
 */
export const inChangeOrder = createKeyedQueue();

const flushLater = createRetry(() => flushPendingOperations());

export type Change = Omit<NewPendingOperation, 'operationId' | 'dedupeKey'>;

/** A file of the message or an option of its poll; undefined for the message as a whole. */
const partOf = ({ payload }: Pick<Change, 'payload'>) =>
  typeof payload?.attachmentId === 'string' ? payload.attachmentId : undefined;

/** Held by the tab that sends the change: the others wait, and find that it is done. */
const lockOf = (operationId: string) => `change-${operationId}`;

/** Noted changes whose first request this run of the app makes itself: the queue leaves them alone meanwhile. */
const firstTries = perAccount(
  () => new Map<string, Turn>(),
  (tries) => {
    for (const turn of tries.values()) turn.end();
  },
);

/** What need not follow a newer change of the same message. */
const REPLACED: Partial<Record<PendingOperation['kind'], PendingOperation['kind'][]>> = {
  message_edit: ['message_edit'],
  reaction_set: ['reaction_set', 'reaction_clear'],
  reaction_clear: ['reaction_set', 'reaction_clear'],
  message_delete: ['message_edit', 'message_delete', 'reaction_set', 'reaction_clear'],
};

/** `operationId`: as it is noted. Behind it stands what another tab has noted since, and may have replaced it with. */
async function forgetReplaced(change: Change, operationId: string | null): Promise<void> {
  const tries = firstTries();
  const waiting = await listPendingOperations();
  const place = waiting.findIndex((other) => other.operationId === operationId);
  const older = operationId === null ? waiting : waiting.slice(0, Math.max(place, 0));
  const isReplaced = (other: PendingOperation) =>
    other.targetId === change.targetId &&
    !tries.has(other.operationId) &&
    REPLACED[change.kind]?.includes(other.kind) &&
    (change.kind === 'message_delete' || partOf(other) === partOf(change));
  for (const other of older.filter(isReplaced)) await deletePendingOperation(other.operationId);
}

export interface NotedChange {
  /** The server has it: older ones go, too. Newer ones may be noted by now. */
  arrived(): Promise<void>;
  /** The server could not be reached: the change follows with all that waits. False where the device has no note of it. */
  waits(): Promise<boolean>;
  /** Whether it has joined what waits, which now leaves: the server would refuse that after this change. */
  follows(): Promise<boolean>;
  /** The server refuses it. */
  forget(): Promise<void>;
}

/** For a change in the made-up chats. */
export const TOLD_NOBODY: NotedChange = {
  arrived: async () => {},
  waits: async () => true,
  follows: async () => true,
  forget: async () => {},
};

/** Of votes, after the end of their poll. */
async function wouldRefuseWaiting({ targetId, ...change }: Change): Promise<boolean> {
  if (partOf(change) !== POLL_CLOSED_KEY) return false;
  return (await listPendingOperations()).some(
    (other) => other.targetId === targetId && isVoteKey(partOf(other)),
  );
}

/**
 * Notes a change of a message before it is shown and sent. The note is all that the device keeps of it until the server has
 * it, whether the app ends meanwhile or the line breaks. A device that is full takes no note, and the change leaves all the
 * same.
 */
export function noteChange(change: Change): NotedChange {
  if (isDecoyMode() || isDecoyConversationId(change.conversationId)) return TOLD_NOBODY;
  const operationId = randomUuid();
  const tries = firstTries();
  const turn = takeTurn(lockOf(operationId));
  tries.set(operationId, turn);
  const noted = enqueuePendingOperation({ operationId, dedupeKey: operationId, ...change }).then(
    () => true,
    (error) => {
      log('a change is not noted', { error: String(error) });
      return false;
    },
  );
  const forgetOlder = async () => forgetReplaced(change, (await noted) ? operationId : null);
  function letGo() {
    tries.delete(operationId);
    turn.end();
  }
  async function forget() {
    await noted;
    await deletePendingOperation(operationId).finally(letGo);
  }
  async function waits() {
    try {
      if (!(await noted)) return false;
      await forgetOlder();
    } finally {
      letGo();
    }
    flushLater(0);
    return true;
  }
  return {
    forget,
    async arrived() {
      await forgetOlder();
      await forget();
    },
    waits,
    async follows() {
      if (!(await wouldRefuseWaiting(change)) || !(await waits())) return false;
      void flushPendingOperations();
      return true;
    },
  };
}

async function queue(change: Change): Promise<void> {
  await noteChange(change).waits();
}

export const queueReactionSet = (conversationId: string, messageId: string, emoji: string) =>
  queue({ kind: 'reaction_set', conversationId, targetId: messageId, payload: { emoji } });

export const queueReactionClear = (conversationId: string, messageId: string) =>
  queue({ kind: 'reaction_clear', conversationId, targetId: messageId, payload: null });

export const queueMessageEdit = (conversationId: string, messageId: string, ciphertext: string) =>
  queue({ kind: 'message_edit', conversationId, targetId: messageId, payload: { ciphertext } });

/** Nothing else needs to be done to a message that goes. */
export const queueMessageDelete = (conversationId: string, messageId: string) =>
  queue({ kind: 'message_delete', conversationId, targetId: messageId, payload: null });

const prefsKey = (conversationId: string) => `prefs:${conversationId}`;

async function queuePrefs(conversationId: string, prefs: object, mergePayload: boolean): Promise<void> {
  if (isDecoyConversationId(conversationId)) return; // it would leave later, with the real ones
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

export async function queueConversationPrefs(conversationId: string, prefs: ChatWishes): Promise<void> {
  // A mute without an end replaces one that had an end.
  await queuePrefs(conversationId, 'muted' in prefs ? { mutedUntil: undefined, ...prefs } : prefs, true);
}

async function tellPrefs(conversationId: string, { hiddenAfter, ...prefs }: ChatWishes): Promise<void> {
  await updateConversationPrefs(conversationId, prefs);
  if (!hiddenAfter) return;
  // Somebody may have written there before the server heard of the wish to hide it.
  const { messages } = await getMessages(conversationId, { limit: 1 });
  const isOvertaken = messages.some(({ sequence }) => BigInt(sequence) > BigInt(hiddenAfter));
  if (isOvertaken) await updateConversationPrefs(conversationId, { hidden: false });
}

let savedPrefs = 0;

/** How often settings were saved here. Lists that were asked for before the last time are out of date. */
export const countSavedPrefs = () => savedPrefs;

/** Changes a chat's settings on the server, now or as soon as there is one. Throws when it refuses. */
export function saveConversationPrefs(conversationId: string, prefs: ChatWishes): Promise<void> {
  if (isDecoyMode()) return Promise.resolve(); // nobody is told of what is changed in made-up chats
  const checkSignIn = signInGuard();
  return inChangeOrder(conversationId, async () => {
    checkSignIn();
    // The app may end while the request is on its way. A full device takes no note.
    const noted = queueConversationPrefs(conversationId, prefs).then(
      () => true,
      () => false,
    );
    const failure = await tellPrefs(conversationId, prefs).then(
      () => null,
      (error) => ({ error }),
    );
    const isNoted = await noted;
    checkSignIn();
    const isAnswered = failure === null || !isRetriableRequestFailure(failure.error);
    if (isAnswered) await forgetWaitingPrefs(conversationId, prefs);
    if (failure && (isAnswered || !isNoted)) throw failure.error;
    savedPrefs += 1;
  });
}

/** What waits of these settings must not follow: there is a newer value, or an answer. */
async function forgetWaitingPrefs(conversationId: string, newer: ChatWishes): Promise<void> {
  const waiting = (await listPendingOperations()).find(
    ({ dedupeKey }) => dedupeKey === prefsKey(conversationId),
  );
  if (!waiting) return;
  const isReplaced = (name: string) => name in newer || (name === 'mutedUntil' && 'muted' in newer);
  const all = Object.entries(waiting.payload ?? {});
  const others = all.filter(([name]) => !isReplaced(name));
  if (others.length === all.length) return;
  if (others.length === 0) await deletePendingOperation(waiting.operationId);
  else await queuePrefs(conversationId, Object.fromEntries(others), false);
}

const accountFlush = perAccount(() => ({
  isRunning: false,
  /** By change, failures that a full device could not note. */
  unnoted: new Map<string, number>(),
}));

const failuresOf = ({ operationId, attemptCount }: PendingOperation) =>
  attemptCount + (accountFlush().unnoted.get(operationId) ?? 0);

/** The message or chat that is changed. */
const thingOf = ({ targetId, conversationId }: PendingOperation) => targetId ?? conversationId;

/** After so many failures of a change the later ones of its message go ahead. */
const FAILURES_WAITED_FOR = 3;

/**
 * Leaves out what waits for an older change of the same message. Votes always wait for each other: a poll that is closed
 * takes none any more.
 */
function withoutHeld(waiting: PendingOperation[]): PendingOperation[] {
  const held = new Set<string>();
  return waiting.filter((operation) => {
    const thing = thingOf(operation);
    const poll = isPollKey(partOf(operation)) && `${thing} poll`;
    if (held.has(thing) || (poll && held.has(poll))) return false;
    if (failuresOf(operation) < FAILURES_WAITED_FOR) held.add(thing);
    if (poll) held.add(poll);
    return true;
  });
}

/**
 * Sends what waits, oldest first, until something fails. Nobody knows then whether the server is away or cannot take this one
 * change, ever: so the next turn, after a pause, begins with what has failed least often. A server that is away is asked once a
 * turn, and a change that never gets through holds up those of other messages for one pause.
 */
export async function flushPendingOperations(): Promise<void> {
  const flush = accountFlush();
  if (flush.isRunning) return;
  flush.isRunning = true;
  const tries = firstTries();
  // Read anew each time: a change may have been replaced while the one before it was under way.
  const next = async () => {
    const waiting = (await listPendingOperations()).filter(({ operationId }) => !tries.has(operationId));
    return withoutHeld(waiting).sort((one, other) => failuresOf(one) - failuresOf(other))[0];
  };
  try {
    await deleteLeftOperations();
    for (let operation = await next(); operation; operation = await next()) {
      if (flush !== accountFlush()) return; // this one waits for the next person's own turn
      if (!(await settle(operation))) break;
    }
  } catch (error) {
    log('the queue could not be read', { error: String(error) }); // the next turn tries again
  } finally {
    flush.isRunning = false;
  }
}

const refusals = createEventHub<{ refused: PendingOperation }>('pending-operations');

/** The server refuses a change that has waited, and is shown as done since. */
export const onRefusedLater = (hear: (operation: PendingOperation) => void) => refusals.on('refused', hear);

/** Answers false when the change has to be tried again. */
async function settle(waiting: PendingOperation): Promise<boolean> {
  const { operationId } = waiting;
  const sendIfWaiting = async () => {
    const operation = (await listPendingOperations()).find((other) => other.operationId === operationId);
    return operation ? send(operation) : true;
  };
  // In this order: a tab holds its change while that still waits for its turn among those of the message.
  return withCrossTabLock(lockOf(operationId), () => inChangeOrder(thingOf(waiting), sendIfWaiting));
}

async function send(operation: PendingOperation): Promise<boolean> {
  const { operationId, kind } = operation;
  const { unnoted } = accountFlush();
  try {
    await perform(operation);
  } catch (error) {
    if (isRetriableRequestFailure(error)) {
      flushLater(failuresOf(operation) + 1);
      await recordPendingOperationFailure(operationId, String(error)).catch(() => {
        unnoted.set(operationId, (unnoted.get(operationId) ?? 0) + 1);
      });
      return false;
    }
    log('the server refused a change', { kind, error: String(error) });
    await deletePendingOperation(operationId);
    refusals.tell('refused', operation);
    return true;
  }
  await forgetReplaced(operation, operationId);
  await deletePendingOperation(operationId);
  return true;
}

/** The message may have changed meanwhile: answers what is left to do of a change. The message store knows how to open it. */
let renewChange = async ({ payload }: PendingOperation) => payload;

export function setChangeRenewer(renew: typeof renewChange) {
  renewChange = renew;
}

async function perform(operation: PendingOperation): Promise<void> {
  const { kind, conversationId, targetId } = operation;
  const payload = await renewChange(operation);
  if (kind === 'conversation_prefs') {
    await tellPrefs(conversationId, payload ?? {});
    return;
  }
  if (!targetId) return;
  const part = partOf(operation);
  if (kind === 'reaction_set')
    await setMessageReaction(conversationId, targetId, String(payload?.emoji), part);
  else if (kind === 'reaction_clear') await removeMessageReaction(conversationId, targetId, part);
  else if (kind === 'message_edit') await editMessage(conversationId, targetId, String(payload?.ciphertext));
  else if (kind === 'message_delete') await deleteMessage(conversationId, targetId);
}
