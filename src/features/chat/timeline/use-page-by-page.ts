import { useEffect, useEffectEvent, useRef } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';

/**
 * Looks for older messages again whenever others have come, as long as any are wanted. What comes while a page is under
 * way waits for its end; a page that has failed is not asked for again.
 */
export function usePageByPage(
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
