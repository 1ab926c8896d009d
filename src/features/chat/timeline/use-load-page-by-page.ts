import { useEffect, useEffectEvent, useRef } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';

/**
 * Requests older messages again each time others have arrived, as long as any are wanted. Changes while a
 * page is loading wait for it to finish; a page that has failed is not requested again.
 */
export function useLoadPageByPage(
  { rows, isLoadingOlder }: Pick<ConversationTimeline, 'rows' | 'isLoadingOlder'>,
  isWanted: boolean,
  look: () => void,
) {
  const seen = useRef<MessageRow[] | null>(null);
  const lookNow = useEffectEvent(look);
  useEffect(() => {
    if (!isWanted) seen.current = null;
    else if (!isLoadingOlder && seen.current !== rows) {
      seen.current = rows;
      lookNow();
    }
  }, [isWanted, isLoadingOlder, rows]);
}
