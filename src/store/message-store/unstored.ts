import { ownUserId } from '@/core/this-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { isChained, openArrivals } from './decode';
import { toRowFromMessage } from './rows';
import { recordsFromEnvelopes } from './stored-messages';
import { showStoredTail } from './stored-tail';
import { keepUnstored } from './unstored-rows';

/** A text may wait for its key so long. */
const OPENING_MAX_MS = 5000;

/** For messages that could not be written: the device is full. */
export async function showUnstored(
  conversationId: string,
  envelopes: MessageEnvelope[],
  conversationType: string | null,
): Promise<void> {
  const userId = ownUserId();
  // What opens only once must not be opened before it can be kept.
  const records = recordsFromEnvelopes(envelopes.filter((envelope) => !isChained(envelope)));
  const results = await openArrivals(records, new Map(), conversationType, userId, OPENING_MAX_MS);
  const reactions = new Map(envelopes.map((envelope) => [envelope.id, envelope.reactions ?? []]));
  for (const record of records) {
    const result = results.get(record.messageId);
    if (result)
      keepUnstored(record, toRowFromMessage(record, result, userId, reactions.get(record.messageId)));
  }
  await showStoredTail(conversationId);
}
