/** Updates an open chat that has missed messages. */
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { readChainAsc, readChainDesc } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { HISTORY_PAGE_SIZE } from '../constants';
import { messageState } from '../state';
import { compareSequences, highestSequence, lowestSequence } from '../timeline/chain';
import { newestDelivered } from '../timeline/rows';
import { resetToTail, showStoredTail } from '../timeline/stored-tail';
import { timelineOf, updateTimeline } from '../timeline/timelines';
import { readNewerRun } from '../timeline/window';
import { fetchPage, fetchPageAround, fillHistoryGap } from './pages';

const log = createDevLogger('message-store');

/** On a full device, new messages are displayed without being stored. */
const ALLOW_UNSTORED = { allowsUnstored: true };

/**
 * Fetches and shows everything after the newest displayed message. Resolves with false if the server returned
 * nothing.
 */
export async function catchUp(context: ConversationContext): Promise<boolean> {
  const { conversationId } = context;
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.isLoadingInitial) return false;
  try {
    const newest = newestDelivered(timeline.rows);
    const page = newest?.messageId
      ? await fetchPageAround(context, newest.messageId, ALLOW_UNSTORED)
      : await fetchPage(context, { limit: HISTORY_PAGE_SIZE }, ALLOW_UNSTORED);
    if (!page) {
      await reloadNewestPage(context);
      return true;
    }
    if (page.messages.length === 0) {
      // The chat may have been opened while offline: now it is known to be empty.
      if (!newest) updateTimeline(conversationId, () => ({ hasMoreOlder: false }));
      return false;
    }
    if (newest) await fetchRest(context, page, newest.sequence);
    await showStoredTail(conversationId);
    return true;
  } catch (error) {
    log('catching up on the open chat failed', { conversationId, error });
    return false;
  }
}

/** Shows the newest messages of a chat if the server no longer has the displayed ones. */
export async function reloadNewestPage(context: ConversationContext): Promise<void> {
  await fetchPage(context, { limit: HISTORY_PAGE_SIZE }, ALLOW_UNSTORED);
  await resetToTail(context.conversationId);
}

/** Fetches the messages after this page, which is limited in size and may not reach the end of the chat. */
async function fetchRest(
  context: ConversationContext,
  page: MessagePage,
  newestDisplayed: string,
): Promise<void> {
  const sequences = page.messages.map((message) => message.sequence);
  const hasNewMessages = sequences.some((sequence) => compareSequences(sequence, newestDisplayed) > 0);
  if (!hasNewMessages) return; // the chat is displayed to its end
  const newestPage = await fetchPage(context, { limit: HISTORY_PAGE_SIZE }, ALLOW_UNSTORED);
  const lowest = lowestSequence(newestPage.messages.map((message) => message.sequence));
  if (lowest) await fillHistoryGap(context, lowest, highestSequence(sequences)!);
}

/** Returns whether messages between a displayed one and the newest are missing on the device. */
async function endsAtGap(conversationId: string, sequence: string): Promise<boolean> {
  const [displayed] = await readChainAsc(conversationId, sequence, 1);
  return (
    displayed !== undefined &&
    (await readNewerRun(conversationId, displayed, HISTORY_PAGE_SIZE)).end === 'gap'
  );
}

interface NewMessages {
  /** The newest of them, if known. */
  upTo?: string | null;
  /** The chat was not visible when they arrived. */
  wasAway?: true;
}

/**
 * Shows newly stored messages in a chat that is at its end. If messages before them are missing, these are
 * fetched first.
 */
export async function showLocalNewMessages(
  conversationId: string,
  { upTo, wasAway }: NewMessages = {},
): Promise<void> {
  try {
    const timeline = timelineOf(conversationId);
    if (!timeline || timeline.hasMoreNewer) return;
    if (timeline.isLoadingInitial || timeline.unreadAnchorPending) return;
    const newestDisplayed = newestDelivered(timeline.rows)?.sequence ?? null;
    const newest = upTo ?? (await readChainDesc(conversationId, null, 1))[0]?.sequence;
    if (!newest) return;
    const isDisplayed = newestDisplayed !== null && compareSequences(newest, newestDisplayed) <= 0;
    if (isDisplayed) return;
    const { activeConversationMeta: context } = messageState.getState();
    const isActive = context?.conversationId === conversationId;
    if (isActive && newestDisplayed !== null && (await endsAtGap(conversationId, newestDisplayed)))
      await catchUp(context);
    await showStoredTail(conversationId, wasAway);
  } catch (error) {
    log('refreshing the open chat failed', { conversationId, error });
  }
}
