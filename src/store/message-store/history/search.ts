import { ownUserId } from '@/core/current-account';
import { foldForSearch } from '@/model/graphemes';
import { matchMessage } from '@/model/message-match';
import type { ConversationContext } from '@/model/types/timeline';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { bySequenceDescending } from '../timeline/chain';
import type { HistorySearchMatch } from '../types';
import { readWholeHistory } from './whole-history';

export interface SearchCancelToken {
  cancelled: boolean;
}

/** Receives all matches so far, and whether more may follow. */
export type SearchReport = (matches: HistorySearchMatch[], hasMore: boolean) => void;

/**
 * Searches the device first, then fetches the rest of the chat's history. Matches are sorted newest first.
 * Resolves with false if part of the history could not be fetched.
 */
export async function searchConversationHistory(
  context: ConversationContext,
  text: string,
  report: SearchReport,
  cancelToken: SearchCancelToken,
): Promise<boolean> {
  const query = foldForSearch(text.trim());
  if (!query) {
    report([], /* hasMore */ false);
    return true;
  }
  const userId = ownUserId();
  const isCancelled = () => cancelToken.cancelled;
  const pause = createPeriodicYield();
  let matches: HistorySearchMatch[] = [];

  const isComplete = await readWholeHistory(context, isCancelled, async (texts, hasMore) => {
    const newMatches: HistorySearchMatch[] = [];
    for (const { renderText, decodeStatus, ...message } of texts) {
      const match = decodeStatus === 'decoded' && renderText ? matchMessage(renderText, query) : null;
      const isOwn = message.senderId !== null && message.senderId === userId;
      if (match) newMatches.push({ ...message, isOwn, ...match });
      await pause();
    }
    if (isCancelled()) return;
    if (newMatches.length > 0) matches = [...matches, ...newMatches].sort(bySequenceDescending);
    report(matches, hasMore);
  });
  if (!isComplete && !isCancelled()) report(matches, /* hasMore */ false);
  return isComplete;
}
