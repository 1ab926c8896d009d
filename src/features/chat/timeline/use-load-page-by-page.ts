import { useEffect, useEffectEvent, useRef } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';

/**
 * Loads older messages page by page while they are needed. The next page is requested once the previous one
 * has changed the rows, so a page that has failed is not requested again.
 */
export function useLoadPageByPage(
  { rows, isLoadingOlder }: Pick<ConversationTimeline, 'rows' | 'isLoadingOlder'>,
  isNeeded: boolean,
  loadPage: () => void,
) {
  const lastRows = useRef<MessageRow[] | null>(null);
  const loadNextPage = useEffectEvent(loadPage);
  useEffect(() => {
    if (!isNeeded) lastRows.current = null;
    else if (!isLoadingOlder && lastRows.current !== rows) {
      lastRows.current = rows;
      loadNextPage();
    }
  }, [isNeeded, isLoadingOlder, rows]);
}
