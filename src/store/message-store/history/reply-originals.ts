import { ownUserId } from '@/core/current-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { readTimelineMessages } from '@/storage/messages';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { ensureDecodedViews } from '../decode';
import { toRowFromMessage } from '../timeline/rows';
import { loadStandaloneMessageRow } from './history';

const REQUESTS_AT_ONCE = 4;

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
  const shown = stored.filter(
    (message) => message.conversationId === conversationId && !message.hiddenLocally,
  );
  const texts = await ensureDecodedViews(shown, conversationType, ownUserId());
  const rows = shown.map((message) =>
    toRowFromMessage(message, texts.get(message.messageId), ownUserId(), message.reactions),
  );
  const known = new Set(stored.map(({ messageId }) => messageId));
  const missing = messageIds.filter((messageId) => !known.has(messageId));
  await forEachConcurrent(missing, REQUESTS_AT_ONCE, async (messageId) => {
    const row = await loadStandaloneMessageRow(conversationId, messageId, ownUserId()).catch(() => null); // treated as deleted
    if (row) rows.push(row);
  });
  return rows;
}
