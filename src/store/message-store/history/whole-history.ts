import { ownUserId } from '@/core/current-account';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import {
  listMessageTexts,
  type MessageText,
  readChainLinks,
  readMessageTexts,
  readStoredMessages,
} from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { HISTORY_PAGE_SIZE } from '../constants';
import { ensureDecodedViews } from '../decode';
import { areNeighbours, compareSequences, lowestSequence } from '../timeline/chain';
import { isAwaitingKey } from '../timeline/timelines';
import { advanceSyncState, fetchPage } from './pages';
import { readHistoryEnd } from './sync-state';

const log = createDevLogger('message-store');

/**
 * Messages read at a time: few at first for a quick start, then as many as possible without dropping a frame.
 */
const FIRST_SLICE_SIZE = 60;
const SLICE_SIZE = 1000;
/** Decrypting takes longer than reading. */
const DECRYPTED_SLICE_SIZE = 250;

/**
 * Receives a part of the history. The next one is read once the returned promise resolves. `isFetched`: the
 * part was just fetched from the server.
 */
export type OnHistoryPart = (texts: MessageText[], hasMore: boolean, isFetched?: boolean) => Promise<void>;

/**
 * Reads every message of a chat, each once: those on the device, newest first, then those not decrypted yet,
 * then those that only the server has. Resolves with false if a request fails.
 */
export async function readWholeHistory(
  context: ConversationContext,
  isCancelled: () => boolean,
  onPart: OnHistoryPart,
): Promise<boolean> {
  const { conversationId } = context;
  const readIds = new Set<string>();
  const undecryptedIds: string[] = [];
  let before: string | null = null;
  let size = FIRST_SLICE_SIZE;
  let isEnd = false;
  while (!isEnd) {
    const slice = await listMessageTexts(conversationId, before, size);
    if (isCancelled()) return true;
    for (const { messageId, decodeStatus } of slice) {
      readIds.add(messageId);
      if (isAwaitingKey(decodeStatus ?? 'pending')) undecryptedIds.push(messageId);
    }
    await onPart(slice, /* hasMore */ true);
    before = slice.at(-1)?.sequence ?? null;
    isEnd = slice.length < size;
    size = SLICE_SIZE;
  }

  // Old formats can only be decrypted in the order they were written.
  undecryptedIds.reverse();
  for (let start = 0; start < undecryptedIds.length; start += DECRYPTED_SLICE_SIZE) {
    if (isCancelled()) return true;
    const ids = undecryptedIds.slice(start, start + DECRYPTED_SLICE_SIZE);
    const records = await readStoredMessages(ids);
    await ensureDecodedViews([...records.values()], context.conversationType, ownUserId());
    await onPart(await readMessageTexts(ids), /* hasMore */ true);
  }

  let hasMore = true;
  try {
    await fetchMissingPages(context, isCancelled, async (messageIds, isLast = false) => {
      const newIds = messageIds.filter((id) => !readIds.has(id));
      for (const id of newIds) readIds.add(id);
      hasMore = !isLast;
      await onPart(await readMessageTexts(newIds), hasMore, /* isFetched */ true);
    });
  } catch (error) {
    log('history page not fetched', { conversationId, error });
    return false;
  }
  if (!isCancelled() && hasMore) await onPart([], /* hasMore */ false);
  return true;
}

const idsOf = ({ messages }: MessagePage) => messages.map(({ id }) => id);

/** Fetches what the device lacks: first the gaps in its history, then all older messages. */
async function fetchMissingPages(
  context: ConversationContext,
  isCancelled: () => boolean,
  onMessages: (messageIds: string[], isLast?: boolean) => Promise<void>,
): Promise<void> {
  const { conversationId } = context;
  const { hasMore, beforeSequence } = await readHistoryEnd(conversationId);
  const links = await readChainLinks(conversationId, -1);
  // The timeline may have fetched messages, too, while the device was being read.
  await onMessages(links.map(({ messageId }) => messageId));
  for (const [index, newer] of links.entries()) {
    const older = links[index + 1];
    if (!older || areNeighbours(newer, older)) continue;
    let gapCursor: string | null = newer.sequence;
    while (gapCursor && compareSequences(gapCursor, older.sequence) > 0) {
      if (isCancelled()) return;
      const page = await fetchPage(context, { beforeSequence: gapCursor, limit: HISTORY_PAGE_SIZE });
      if (isCancelled()) return;
      await onMessages(idsOf(page));
      gapCursor = lowestSequence(page.messages.map((message) => message.sequence));
    }
  }
  let cursor = beforeSequence;
  while (hasMore && !isCancelled()) {
    const page = await fetchPage(context, { beforeSequence: cursor, limit: HISTORY_PAGE_SIZE });
    if (isCancelled()) return;
    await advanceSyncState(conversationId, page, cursor);
    if (isCancelled() || page.messages.length === 0) return;
    await onMessages(idsOf(page), !page.hasMore);
    if (!page.hasMore) return;
    cursor = lowestSequence(page.messages.map((message) => message.sequence)) ?? undefined;
  }
}
