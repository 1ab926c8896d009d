import { deletePendingOutgoing, listPendingOutgoing, writeViews } from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { viewOf } from './decode';
import type { DecodeResult } from './types';

/**
 * The server's echo of own messages may be faster than its answer. This device wrote their texts, so nothing has to be
 * opened: they leave the outbox, and what is known of them is answered.
 */
export async function adoptPendingTexts(
  conversationId: string,
  records: LocalMessageRecord[],
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const texts = new Map<string, DecodeResult>();
  const own = records.filter((record) => record.senderId !== null && record.senderId === userId);
  if (own.length === 0) return texts;
  const outbox = new Map(
    (await listPendingOutgoing(conversationId)).map((pending) => [pending.clientMessageId, pending]),
  );
  const echoes = own.flatMap((record) => {
    const pending = outbox.get(record.clientMessageId);
    return pending ? { record, pending } : [];
  });
  for (const { record, pending } of echoes) {
    const text = pending.contentText ?? (pending.attachments.length === 0 ? pending.draftText : null);
    if (text === null || record.deletedAt) continue;
    texts.set(record.messageId, { renderText: text, decodeStatus: 'decoded' });
  }
  await writeViews([...texts].map(([messageId, result]) => viewOf({ messageId, conversationId }, result)));
  for (const { pending } of echoes) await deletePendingOutgoing(pending.localPendingId);
  return texts;
}
