import { useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import type { UserSummary } from '@/model/types/people';
import { useQuery } from '@/ui/use-query';

const PAGE_SIZE = 30;

/** Returns bots to suggest before the user searches. */
export function useSuggestedBots(isEnabled: boolean) {
  /** Bots of the pages before the latest one. */
  const [previousBots, setPreviousBots] = useState<UserSummary[]>([]);
  const { status, value } = useQuery(isEnabled ? String(previousBots.length) : null, async () => {
    const { users, hasMore } = await getSuggestedBotsPage(PAGE_SIZE, previousBots.length);
    const added = users.filter(({ id }) => previousBots.every((bot) => bot.id !== id));
    return { bots: [...previousBots, ...added], hasMore: hasMore && added.length > 0 };
  });
  const loadMore = () => {
    if (status === 'success' && value?.hasMore) setPreviousBots(value.bots);
  };
  return { bots: value?.bots ?? previousBots, status, loadMore };
}
