import { createDevLogger } from '@/core/dev-logger';
import { ownUserId } from '@/core/this-account';
import { matchMessage } from '@/model/message-match';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { startPacing } from '@/platform/pacing';
import { getDecoyRows, isDecoyConversationId } from '@/session/decoy-data';
import {
  listMessageTexts,
  type MessageText,
  readChainLinks,
  readMessageTexts,
  readStoredMessages,
} from '@/storage/messages';
import { areNeighbours, bySequenceDescending, compareSequences, lowestSequence } from './chain';
import { HISTORY_PAGE_SIZE } from './constants';
import { ensureDecodedViews } from './decode';
import { advanceSyncState, fetchPage } from './pages';
import { readHistoryEnd } from './sync-state';
import type { HistorySearchMatch } from './types';

const log = createDevLogger('message-store');

export interface SearchCancelToken {
  cancelled: boolean;
}

/** The whole list of matches so far, and whether more may follow. */
export type SearchReport = (matches: HistorySearchMatch[], moreToCome: boolean) => void;

/** Messages read at once: few enough for the first match to come quickly. */
const SLICE = 250;

/** Looks through the device first, then fetches the rest of the chat's history. The newest match comes first. */
export async function searchConversationHistory(
  context: ConversationContext,
  text: string,
  report: SearchReport,
  cancelToken: SearchCancelToken,
): Promise<void> {
  const wanted = text.trim().toLowerCase();
  if (!wanted) {
    report([], false);
    return;
  }
  const { conversationId } = context;
  const userId = ownUserId();
  const isCancelled = () => cancelToken.cancelled;
  const pause = startPacing();
  const searched = new Set<string>();
  let matches: HistorySearchMatch[] = [];

  const search = async (texts: MessageText[], moreToCome: boolean) => {
    const found: HistorySearchMatch[] = [];
    for (const { renderText, decodeStatus, ...message } of texts) {
      const match = decodeStatus === 'decoded' && renderText ? matchMessage(renderText, wanted) : null;
      const isOwn = message.senderId !== null && message.senderId === userId;
      if (match) found.push({ ...message, isOwn, ...match });
      await pause();
    }
    if (isCancelled()) return;
    if (found.length > 0) matches = [...matches, ...found].sort(bySequenceDescending);
    report(matches, moreToCome);
  };

  if (isDecoyConversationId(conversationId)) {
    const rows = getDecoyRows(conversationId);
    await search(
      rows.map((row) => ({ ...row, messageId: row.messageId!, sequence: row.sequence! })),
      false,
    );
    return;
  }

  const closed: string[] = [];
  let slice: MessageText[];
  let before: string | null = null;
  do {
    slice = await listMessageTexts(conversationId, before, SLICE);
    if (isCancelled()) return;
    for (const { messageId, decodeStatus } of slice) {
      searched.add(messageId);
      if ((decodeStatus ?? 'pending') === 'pending') closed.push(messageId);
    }
    await search(slice, true);
    before = slice.at(-1)?.sequence ?? null;
  } while (slice.length === SLICE);

  // Old formats open only in the order of writing.
  closed.reverse();
  for (let start = 0; start < closed.length; start += SLICE) {
    if (isCancelled()) return;
    const ids = closed.slice(start, start + SLICE);
    const records = await readStoredMessages(ids);
    await ensureDecodedViews([...records.values()], context.conversationType, userId);
    await search(await readMessageTexts(ids), true);
  }

  let moreToCome = true;
  try {
    await readMissingPages(context, isCancelled, async (page, isLast) => {
      const fresh = page.messages.map(({ id }) => id).filter((id) => !searched.has(id));
      for (const id of fresh) searched.add(id);
      const texts = await readMessageTexts(fresh);
      moreToCome = !isLast;
      await search(texts, moreToCome);
    });
  } catch (error) {
    log('searchConversationHistory: page fetch failed', { conversationId, error });
  }
  if (!isCancelled() && moreToCome) report(matches, false);
}

/** Fetches what the device lacks: first the holes in its history, then what lies below it. */
async function readMissingPages(
  context: ConversationContext,
  isCancelled: () => boolean,
  onPage: (page: MessagePage, isLast: boolean) => Promise<void>,
): Promise<void> {
  const { conversationId } = context;
  const links = await readChainLinks(conversationId, -1);
  for (const [index, newer] of links.entries()) {
    const older = links[index + 1];
    if (!older || areNeighbours(newer, older)) continue;
    let edge: string | null = newer.sequence;
    while (edge && compareSequences(edge, older.sequence) > 0) {
      if (isCancelled()) return;
      const page = await fetchPage(context, { beforeSequence: edge, limit: HISTORY_PAGE_SIZE });
      if (isCancelled()) return;
      await onPage(page, false);
      edge = lowestSequence(page.messages.map((message) => message.sequence));
    }
  }
  for (;;) {
    const { hasMore, beforeSequence } = await readHistoryEnd(conversationId);
    if (isCancelled() || !hasMore) return;
    const page = await fetchPage(context, { beforeSequence, limit: HISTORY_PAGE_SIZE });
    if (isCancelled()) return;
    await advanceSyncState(conversationId, page, beforeSequence);
    if (isCancelled() || page.messages.length === 0) return;
    await onPage(page, !page.hasMore);
    if (!page.hasMore) return;
  }
}
