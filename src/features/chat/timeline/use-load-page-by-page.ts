import { useEffect, useEffectEvent, useRef } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';

/**
 * Requests older messages again each time others have arrived, as long as any are wanted. Changes while a
 * page is loading wait for it to finish; a page that has failed is not requested again.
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
