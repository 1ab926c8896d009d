import { useEffect, useRef, useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import { isDecoyMode } from '@/core/this-account';
import type { UserSummary } from '@/model/types/people';

const PAGE_SIZE = 30;

/** Bots one may not know yet; `loadMore` asks for the next ones. */
export function useSuggestedBots(isWanted: boolean) {
  const [bots, setBots] = useState<UserSummary[]>([]);
  const page = useRef({ isLoading: false, hasMore: true });

  const loadMore = async () => {
    const state = page.current;
    if (!isWanted || state.isLoading || !state.hasMore || isDecoyMode()) return;
    state.isLoading = true;
    try {
      const { users, hasMore } = await getSuggestedBotsPage(PAGE_SIZE, bots.length);
      state.hasMore = hasMore;
      setBots((known) => [...known, ...users.filter(({ id }) => known.every((bot) => bot.id !== id))]);
    } catch {
      // The list ends here for now; the next scroll asks again.
    } finally {
      state.isLoading = false;
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first page, when they are wanted
  useEffect(() => {
    if (bots.length === 0) void loadMore();
  }, [isWanted]);
  return { bots, loadMore };
}
