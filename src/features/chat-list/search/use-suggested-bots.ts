import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { getSuggestedBotsPage } from '@/api/users-api';
import type { UserSummary } from '@/model/types/people';
import { onBackOnline } from '@/session/server-events';
import { useBotStore } from '@/store/bot-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import type { QueryStatus } from '@/ui/query-status';
import { hasMiniApp } from './search-entries';

const PAGE_SIZE = 30;

type BotTab = 'apps' | 'bots';

function isListed(botUserId: string, tab: BotTab | null): boolean {
  const hasChat = useConversationListStore
    .getState()
    .conversations.some(({ participantId }) => participantId === botUserId);
  return !hasChat && (tab === 'apps') === hasMiniApp(useBotStore.getState().byKey[botUserId]?.info);
}

/** Suggests bots for the selected tab. `loadMore` fetches pages until it finds new ones for that tab. */
export function useSuggestedBots(tab: BotTab | null) {
  const [bots, setBots] = useState<UserSummary[]>([]);
  const [status, setStatus] = useState<QueryStatus>('loading');
  const list = useRef({ tab, bots, isLoading: false, hasMore: true });

  const load = async () => {
    const state = list.current;
    if (state.isLoading) return;
    state.isLoading = true;
    setStatus('loading');
    try {
      // A page may contain no bots for this tab, and the list calls `loadMore` again only after it has grown.
      let hasNewBots = false;
      while (!hasNewBots && state.hasMore && state.tab) {
        const { users, hasMore } = await getSuggestedBotsPage(PAGE_SIZE, state.bots.length);
        const added = users.filter(({ id }) => state.bots.every((bot) => bot.id !== id));
        state.hasMore = hasMore && added.length > 0;
        state.bots = [...state.bots, ...added];
        setBots(state.bots);
        await Promise.all(added.map(({ id }) => useBotStore.getState().load(id)));
        hasNewBots = added.some(({ id }) => isListed(id, state.tab));
      }
      setStatus('success');
    } catch {
      setStatus('error'); // the list ends here until back online
    } finally {
      state.isLoading = false;
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per tab
  useEffect(() => {
    const state = list.current;
    state.tab = tab;
    if (!state.bots.some(({ id }) => isListed(id, tab))) void load();
    return () => {
      state.tab = null;
    };
  }, [tab]);
  const hasFailed = status === 'error';
  const retryRequest = useEffectEvent(() => hasFailed && void load());
  useEffect(() => onBackOnline(retryRequest), []);
  const loadMore = async () => {
    // The error row changes the list's height, which would trigger `onEndReached` again in an endless loop.
    if (!hasFailed) await load();
  };
  return { bots, status, loadMore };
}
