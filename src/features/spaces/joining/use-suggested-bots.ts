import { useEffect, useRef, useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import type { UserSummary } from '@/model/types/people';
import { onLineBack } from '@/session/server-events';
import type { AnswerStatus } from '@/ui/answer-status';
import { useLatest } from '@/ui/use-latest';

const PAGE_SIZE = 30;

/** Bots to be offered before anything is searched for. */
export function useSuggestedBots(isWanted: boolean) {
  const [bots, setBots] = useState<UserSummary[]>([]);
  const [status, setStatus] = useState<AnswerStatus>('loading');
  const hasMore = useRef(true);
  const isAsking = useRef(false);

  const loadMore = async () => {
    if (!isWanted || isAsking.current || !hasMore.current) return;
    isAsking.current = true;
    setStatus('loading');
    try {
      const page = await getSuggestedBotsPage(PAGE_SIZE, bots.length);
      hasMore.current = page.hasMore;
      setBots((held) => [...held, ...page.users.filter(({ id }) => !held.some((bot) => bot.id === id))]);
      setStatus('success');
    } catch {
      setStatus('error'); // the search finds them, too
    } finally {
      isAsking.current = false;
    }
  };
  const askAgain = useLatest(() => status === 'error' && void loadMore());
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first page, once
  useEffect(() => {
    void loadMore();
    return onLineBack(askAgain);
  }, []);
  return { bots, status, loadMore };
}
