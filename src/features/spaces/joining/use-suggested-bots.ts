import { useEffect, useRef, useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import type { UserSummary } from '@/model/types/people';

const PAGE_SIZE = 30;

/** Bots to be offered before anything is searched for. */
export function useSuggestedBots(isWanted: boolean) {
  const [bots, setBots] = useState<UserSummary[]>([]);
  const [isLoading, setLoading] = useState(isWanted);
  const hasMore = useRef(true);
  const isAsking = useRef(false);

  const loadMore = async () => {
    if (!isWanted || isAsking.current || !hasMore.current) return;
    isAsking.current = true;
    setLoading(true);
    try {
      const page = await getSuggestedBotsPage(PAGE_SIZE, bots.length);
      hasMore.current = page.hasMore;
      setBots((held) => [...held, ...page.users.filter(({ id }) => !held.some((bot) => bot.id === id))]);
    } catch {
      // The search finds them, too.
    } finally {
      isAsking.current = false;
      setLoading(false);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first page, once
  useEffect(() => void loadMore(), []);
  return { bots, isLoading, loadMore };
}
