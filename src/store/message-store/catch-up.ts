import { createDevLogger } from '@/core/dev-logger';
import { isDecoyMode } from '@/core/this-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { getAppState } from '@/platform/app-state';
import { ApiError } from '@/session/api-client';
import { isDecoyConversationId } from '@/session/decoy-data';
import { readChainAsc, readChainDesc } from '@/storage/messages';
import { awayArrivalKeys } from './arrival-marks';
import { compareSequences, highestSequence, lowestSequence } from './chain';
import { HISTORY_PAGE_SIZE } from './constants';
import { fetchPage, fillHistoryGap } from './pages';
import { markConversationReadLocalFirst } from './read';
import { newestDelivered } from './rows';
import { messageState } from './state';
import { showStoredTail } from './stored-tail';
import { timelineOf } from './timelines';
import { isAtLiveEnd, isChatInView } from './visibility';
import { readNewerRun } from './window';

/** An open chat that has missed messages. */

const log = createDevLogger('message-store');

/** Fetches and shows everything above the newest shown message. False when the server told nothing. */
export async function catchUp(context: ConversationContext): Promise<boolean> {
  const { conversationId } = context;
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.isLoadingInitial) return false;
  try {
    const reached = await fetchNewer(context, newestDelivered(timeline.rows));
    if (!reached) return false;
    await showStoredTail(conversationId);
    if (isAtLiveEnd(conversationId) && isChatInView(conversationId)) {
      markConversationReadLocalFirst(conversationId, reached);
    }
    return true;
  } catch (error) {
    log('open chat not caught up', { conversationId, error });
    return false;
  }
}

/** Answers the newest sequence that the server has told of. */
async function fetchNewer(
  context: ConversationContext,
  newest: (MessageRow & { sequence: string }) | undefined,
): Promise<string | null> {
  const aroundMessageId = newest?.messageId ?? undefined;
  const page = await fetchPage(context, { aroundMessageId, limit: HISTORY_PAGE_SIZE }).catch((error) => {
    // Cleared on another device: the server no longer knows the message.
    if (!(error instanceof ApiError && error.status === 404)) throw error;
    return fetchPage(context, { limit: HISTORY_PAGE_SIZE });
  });
  const reached = highestSequence(page.messages.map((message) => message.sequence));
  const newer = page.messages.filter(
    (message) => newest && compareSequences(message.sequence, newest.sequence) > 0,
  );
  if (!reached || newer.length < HISTORY_PAGE_SIZE / 2 - 1) return reached;
  // The page is full of new messages, so there may be more above it.
  const top = await fetchPage(context, { limit: HISTORY_PAGE_SIZE });
  const sequences = top.messages.map((message) => message.sequence);
  const lowest = lowestSequence(sequences);
  if (lowest) await fillHistoryGap(context, lowest, reached);
  return highestSequence([reached, ...sequences]);
}

/** Whether messages between a shown one and the newest are missing on the device. */
async function endsAtHole(conversationId: string, sequence: string): Promise<boolean> {
  const [shown] = await readChainAsc(conversationId, sequence, 1);
  return shown !== undefined && (await readNewerRun(conversationId, shown, HISTORY_PAGE_SIZE)).end === 'hole';
}

/** Shows what was stored behind the back of a chat that is at its end. `away`: nobody has looked at it meanwhile. */
export async function showLocalNewMessages(conversationId: string, away = false): Promise<void> {
  if (isDecoyMode() || isDecoyConversationId(conversationId)) return;
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.hasMoreNewer) return;
  if (timeline.isLoadingInitial || timeline.unreadAnchorPending) return;
  const top = newestDelivered(timeline.rows)?.sequence ?? null;
  const [newestStored] = await readChainDesc(conversationId, null, 1);
  if (!newestStored || (top !== null && compareSequences(newestStored.sequence, top) <= 0)) return;
  const { activeConversationId, activeConversationMeta: context } = messageState.getState();
  const cameUnseen = activeConversationId === conversationId && (away || getAppState() !== 'active');
  const isInFront = context?.conversationId === conversationId;
  if (isInFront && top !== null && (await endsAtHole(conversationId, top))) await catchUp(context);
  await showStoredTail(conversationId, (rows) => {
    if (!cameUnseen) return;
    for (const row of rows) {
      if (row.sequence === null || row.isOwn || row.isDeleted) continue;
      if (top === null || compareSequences(row.sequence, top) > 0) awayArrivalKeys.add(row.key);
    }
  });
}
