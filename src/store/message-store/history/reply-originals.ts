import { ownUserId } from '@/core/current-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { readTimelineMessages } from '@/storage/messages';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { ensureDecodedViews } from '../decode';
import { toRowFromMessage } from '../timeline/rows';
import { loadStandaloneMessageRow } from './history';

const MAX_CONCURRENT_REQUESTS = 4;

/**
 * Returns messages of the chat that others reply to, however far back they are: from the device, and from the
 * server if they are missing there. Leaves out those that were hidden here or cannot be found.
 */
export async function loadReplyOriginals(
  { conversationId, conversationType }: Pick<ConversationContext, 'conversationId' | 'conversationType'>,
  messageIds: string[],
): Promise<MessageRow[]> {
  const stored = await readTimelineMessages(messageIds);
  // A reply may contain any id: messages of other chats are not shown here.
  const visible = stored.filter(
    (message) => message.conversationId === conversationId && !message.hiddenLocally,
  );
  const texts = await ensureDecodedViews(visible, conversationType, ownUserId());
  const rows = visible.map((message) =>
    toRowFromMessage(message, texts.get(message.messageId), ownUserId(), message.reactions),
  );
  const storedIds = new Set(stored.map(({ messageId }) => messageId));
  const missingIds = messageIds.filter((messageId) => !storedIds.has(messageId));
  await forEachConcurrent(missingIds, MAX_CONCURRENT_REQUESTS, async (messageId) => {
    // Treated as deleted.
    const row = await loadStandaloneMessageRow(conversationId, messageId, ownUserId()).catch(() => null);
    if (row) rows.push(row);
  });
  return rows;
}
