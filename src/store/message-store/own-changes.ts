import { signInGuard } from '@/core/this-account';
import { inChangeOrder, type NotedChange, TOLD_NOBODY } from '@/messaging/pending-operations';
import type { MessageRow } from '@/model/types/timeline';
import { isRetriableRequestFailure } from '@/session/api-client';
import {
  deleteMessageViews,
  getMessageViews,
  readStoredMessages,
  type StoredMessage,
  upsertMessages,
  writeViews,
} from '@/storage/messages';
import type { MessageView } from '@/storage/types';
import { rowsOf, updateRow } from './timelines';

/** The user's own changes of messages are shown at once, and taken back should the server refuse them. */

/** A message as it was before a change. */
export interface Before {
  record: StoredMessage | undefined;
  view: MessageView | undefined;
  row: MessageRow | undefined;
}

export async function remember(conversationId: string, messageIds: string[]): Promise<Map<string, Before>> {
  const [records, views] = await Promise.all([readStoredMessages(messageIds), getMessageViews(messageIds)]);
  const rows = new Map(rowsOf(conversationId).map((row) => [row.messageId, row]));
  return new Map(
    messageIds.map((id) => [id, { record: records.get(id), view: views.get(id), row: rows.get(id) }]),
  );
}

export async function restore(conversationId: string, messageId: string, before: Before): Promise<void> {
  const { record, view, row } = before;
  if (record) await upsertMessages([record]);
  if (view) await writeViews([view]);
  else if (record) await deleteMessageViews([messageId]);
  if (row) updateRow(conversationId, messageId, row);
}

interface OwnChange<T> {
  /** As it lies on the device since before it was shown. */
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
      // A failure for which nobody waits any more is a late answer, too.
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
