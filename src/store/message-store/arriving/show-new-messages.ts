import { ownUserId } from '@/core/current-account';
import type { MessageEnvelope } from '@/model/types/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { compareSequences } from '../timeline/chain';
import { continuesRows, insertTimelineRow, oldestDelivered, toRowFromMessage } from '../timeline/rows';
import { updateTimeline } from '../timeline/timelines';
import { unstoredRowsOf } from '../timeline/unstored-rows';
import type { DecodeResult } from '../types';

/**
 * Shows new messages, oldest first, in their chat. A message after a gap waits until the missing ones have
 * arrived.
 */
export function showNewMessages(
  conversationId: string,
  newMessages: LocalMessageRecord[],
  results: Map<string, DecodeResult>,
  envelopes: MessageEnvelope[],
): void {
  const userId = ownUserId();
  const unstoredRows = unstoredRowsOf(conversationId);
  /** True if earlier messages are in memory only, because the device is full. */
  const hasUnstoredMessages = [...unstoredRows.values()].some(({ record }) => record);
  updateTimeline(conversationId, ({ rows: displayedRows, hasMoreNewer, hasMoreOlder, pendingNewerCount }) => {
    if (hasMoreNewer) return { pendingNewerCount: pendingNewerCount + newMessages.length };
    let rows = displayedRows;
    const oldest = hasMoreOlder ? oldestDelivered(rows) : undefined;
    for (const record of newMessages) {
      // Older than everything displayed: it appears when the user scrolls up.
      if (oldest && compareSequences(record.sequence, oldest.sequence) < 0) continue;
      const { messageId, clientMessageId } = record;
      const reactions = envelopes.find(({ id }) => id === messageId)?.reactions ?? [];
      const row = toRowFromMessage(record, results.get(messageId), userId, reactions);
      if (continuesRows(rows, record)) {
        rows = insertTimelineRow(rows, row);
      } else if (hasUnstoredMessages) {
        unstoredRows.set(messageId, { row, record });
      } else if (record.senderId === userId) {
        // The user's own message stays among the unsent ones, marked as delivered, until the missing ones are
        // here.
        rows = rows.map((displayed) =>
          displayed.clientMessageId === clientMessageId
            ? { ...displayed, sendStatus: 'delivered' }
            : displayed,
        );
      }
    }
    return { rows };
  });
}
