/** The user's own changes to messages are shown immediately, and undone if the server refuses them. */
import { AccountChangedError, createSignInGuard, isDecoyMode } from '@/core/current-account';
import {
  type Change,
  DECOY_CHANGE,
  type QueuedChange,
  queueChange,
  runInChangeOrder,
} from '@/messaging/pending-operations';
import { isRetriableRequestFailure } from '@/session/api-client';
import { getMessageViews, readStoredMessages, rewriteMessages, type StoredMessage } from '@/storage/messages';
import type { MessageView } from '@/storage/types';
import { viewOf } from '../decode';

/** A message as it was before a change. */
export interface MessageBefore {
  record: StoredMessage | undefined;
  view: MessageView | undefined;
}

export async function readBeforeChange(messageIds: string[]): Promise<Map<string, MessageBefore>> {
  const [records, views] = await Promise.all([readStoredMessages(messageIds), getMessageViews(messageIds)]);
  return new Map(messageIds.map((id) => [id, { record: records.get(id), view: views.get(id) }]));
}

export async function restore({ record, view }: MessageBefore): Promise<void> {
  if (!record) return;
  const { ciphertext, editedAt, deletedAt } = record;
  const undecrypted = { renderText: null, decodeStatus: 'pending' } as const;
  await rewriteMessages([
    { changes: { ciphertext, editedAt, deletedAt }, view: view ?? viewOf(record, undecrypted) },
  ]);
}

/**
 * Queues changes and shows them; returns the result of `show`. A change that the device cannot show is
 * reported as failed, and must not be sent later.
 */
export async function queueAndShow<T>(
  changes: Change[],
  show: () => Promise<T>,
): Promise<{ queued: QueuedChange[]; result: T }> {
  const queued = changes.map(queueChange);
  try {
    return { queued, result: await show() };
  } catch (error) {
    await Promise.all(queued.map(({ discard }) => discard()));
    throw error;
  }
}

interface OwnChange<T> {
  /** The queue entry that was made before the change was shown. */
  queuedChange: QueuedChange;
  request(): Promise<T>;
}

/**
 * Sends requests about one message in the order of the user's changes. Resolves with null if the server could
 * not be reached and the change is pending. The outcome is discarded if another user has signed in meanwhile:
 * their database may contain the same message.
 */
export async function sendInOrder<T>(
  messageId: string,
  { queuedChange, request }: OwnChange<T>,
): Promise<T | null> {
  if (queuedChange === DECOY_CHANGE) return null;
  const checkSignIn = createSignInGuard();
  return runInChangeOrder(messageId, async () => {
    checkSignIn();
    let result: T;
    try {
      if (await queuedChange.sendAfterVotes()) return null; // a poll closes after its pending votes
      checkSignIn();
      // After another sign-in, a failure is a late response, too, and must not be reported.
      result = await request().finally(checkSignIn);
    } catch (error) {
      checkSignIn(); // the change stays with the account it belongs to
      // Queued before the next change gets its turn, which may succeed and replace this one.
      if (isRetriableRequestFailure(error) && (await queuedChange.sendLater())) return null;
      // The caller cannot undo the change while the decoy chats are displayed. The queue does so afterwards.
      if (isDecoyMode() && (await queuedChange.sendLater())) throw new AccountChangedError();
      await queuedChange.discard();
      throw error;
    }
    await queuedChange.confirm();
    return result;
  });
}
