import { signInGuard } from '@/core/this-account';
import {
  type Change,
  inChangeOrder,
  type NotedChange,
  noteChange,
  TOLD_NOBODY,
} from '@/messaging/pending-operations';
import { isRetriableRequestFailure } from '@/session/api-client';
import { getMessageViews, readStoredMessages, rewriteMessages, type StoredMessage } from '@/storage/messages';
import type { MessageView } from '@/storage/types';
import { viewOf } from '../decode';

/** The user's own changes of messages are shown at once, and taken back should the server refuse them. */

/** A message as it was before a change. */
export interface Before {
  record: StoredMessage | undefined;
  view: MessageView | undefined;
}

export async function remember(messageIds: string[]): Promise<Map<string, Before>> {
  const [records, views] = await Promise.all([readStoredMessages(messageIds), getMessageViews(messageIds)]);
  return new Map(messageIds.map((id) => [id, { record: records.get(id), view: views.get(id) }]));
}

export async function restore({ record, view }: Before): Promise<void> {
  if (!record) return;
  const { ciphertext, editedAt, deletedAt } = record;
  const closed = { renderText: null, decodeStatus: 'pending' } as const;
  await rewriteMessages([
    { changes: { ciphertext, editedAt, deletedAt }, view: view ?? viewOf(record, closed) },
  ]);
}

/**
 * Notes changes and shows them; answers what `show` does. A change that the device cannot show is told as failed, and must not
 * follow later.
 */
export async function noteAndShow<T>(
  changes: Change[],
  show: () => Promise<T>,
): Promise<{ noted: NotedChange[]; shown: T }> {
  const noted = changes.map(noteChange);
  try {
    return { noted, shown: await show() };
  } catch (error) {
    await Promise.all(noted.map(({ forget }) => forget()));
    throw error;
  }
}

interface OwnChange<T> {
  /** The note that the device took of the change before it showed it. */
  noted: NotedChange;
  request(): Promise<T>;
}

/**
 * Requests about one message leave in the order of the user's changes. Answers null when the server could not be
 * reached and the change waits. What comes of them concerns nobody who has signed in meanwhile: his database may hold
 * the same message.
 */
export async function sendInOrder<T>(messageId: string, { noted, request }: OwnChange<T>): Promise<T | null> {
  if (noted === TOLD_NOBODY) return null;
  const checkSignIn = signInGuard();
  return inChangeOrder(messageId, async () => {
    checkSignIn();
    let result: T;
    try {
      if (await noted.follows()) return null;
      checkSignIn();
      // After another sign-in a failure is a late answer, too: nobody must hear of it.
      result = await request().finally(checkSignIn);
    } catch (error) {
      checkSignIn(); // the change waits with the person whose it is
      // Before the next change has its turn, which may get through and replace this one.
      if (isRetriableRequestFailure(error) && (await noted.waits())) return null;
      await noted.forget();
      throw error;
    }
    await noted.arrived();
    return result;
  });
}
