import { useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import type { UserSummary } from '@/model/types/people';
import { useQuery } from '@/ui/use-query';

const PAGE_SIZE = 30;

/** Returns bots to suggest before the user searches. */
export function useSuggestedBots(isWanted: boolean) {
  /** Bots of the pages before the latest one. */
  const [before, setBefore] = useState<UserSummary[]>([]);
  const { status, value } = useQuery(isWanted ? String(before.length) : null, async () => {
    const { users, hasMore } = await getSuggestedBotsPage(PAGE_SIZE, before.length);
    const added = users.filter(({ id }) => before.every((bot) => bot.id !== id));
    return { bots: [...before, ...added], hasMore: hasMore && added.length > 0 };
  });
  const loadMore = () => {
    if (status === 'success' && value?.hasMore) setBefore(value.bots);
  };
  return { bots: value?.bots ?? before, status, loadMore };
}
