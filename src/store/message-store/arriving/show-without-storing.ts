import { ownUserId } from '@/core/current-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { readStoredMessages } from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { decryptNewMessages, isChained } from '../decode';
import { toRowFromMessage } from '../timeline/rows';
import { updateTimeline } from '../timeline/timelines';
import { unstoredRowsOf } from '../timeline/unstored-rows';
import type { DecodeResult } from '../types';
import { importEnvelopes } from './stored-messages';

/** How long a message waits for its key. After a timeout, the next ones wait only for the default time. */
const KEY_TIMEOUT_MS = 5000;

async function decryptOneByOne(records: LocalMessageRecord[], conversationType: string | null) {
  const results = new Map<string, DecodeResult>();
  let timeoutMs: number | undefined = KEY_TIMEOUT_MS;
  for (const record of records) {
    const decrypted = await decryptNewMessages([record], new Map(), conversationType, ownUserId(), timeoutMs);
    for (const [messageId, result] of decrypted) results.set(messageId, result);
    if (decrypted.size === 0) timeoutMs = undefined;
  }
  return results;
}

/** Shows messages that could not be stored because the device is full. */
export async function showWithoutStoring(
  conversationId: string,
  envelopes: MessageEnvelope[],
  conversationType: string | null,
): Promise<void> {
  // Messages in old formats can be decrypted only once, so not before their texts can be stored.
  const stored = await readStoredMessages(envelopes.map(({ id }) => id));
  const records = importEnvelopes(
    envelopes.filter((envelope) => !stored.has(envelope.id) && !isChained(envelope)),
  );
  const results = await decryptOneByOne(records, conversationType);
  const reactions = new Map(envelopes.map((envelope) => [envelope.id, envelope.reactions ?? []]));
  const unstoredRows = unstoredRowsOf(conversationId);
  updateTimeline(conversationId, ({ rows }) => {
    for (const record of records) {
      const { messageId } = record;
      const result = results.get(messageId);
      if (!result) continue;
      const row = toRowFromMessage(record, result, ownUserId(), reactions.get(messageId));
      unstoredRows.set(messageId, { row, record });
    }
    // Some were already shown while they were being written; now they are in `unstoredRows`.
    return { rows: rows.filter(({ key }) => !unstoredRows.get(key)?.record) };
  });
}
