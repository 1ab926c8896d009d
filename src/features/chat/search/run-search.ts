import { onBackOnline } from '@/session/server-events';
import { type HistorySearchMatch, useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { changeSearch } from './open-search';

const DEBOUNCE_MS = 300;

/** Searches the chat's history, debounced. Returns a function that cancels the search. */
export function runSearch(view: ChatView, query: string): () => void {
  const text = query.trim();
  if (!text) {
    changeSearch(view, () => ({ matches: [], activeIndex: 0, status: 'success' }));
    return () => {};
  }
  const setLoading = () => changeSearch(view, () => ({ status: 'loading' }));
  setLoading();
  const token = { cancelled: false };
  let hasMatches = false;
  const handleMatches = (matches: HistorySearchMatch[], mayHaveMore: boolean) => {
    if (token.cancelled) return;
    const status = mayHaveMore ? 'loading' : 'success';
    const isFirstResult = !hasMatches && matches.length > 0;
    if (isFirstResult) hasMatches = true;
    changeSearch(view, (current) => {
      if (isFirstResult) return { matches, status, activeIndex: 0, jumps: current.jumps + 1 };
      // Newer matches may turn up later: keep displaying the same one.
      const activeId = current.matches[current.activeIndex]?.messageId;
      const activeIndex = matches.findIndex(({ messageId }) => messageId === activeId);
      // After a reconnect, the search first finds the earlier matches again.
      const isBehind = activeIndex < 0 || matches.length < current.matches.length;
      if (hasMatches && mayHaveMore && isBehind) return {};
      return { matches, status, activeIndex: Math.max(0, activeIndex) };
    });
  };
  const search = async () => {
    const { searchConversationHistory } = useMessageStore.getState();
    const isComplete = await searchConversationHistory(view.context(), text, handleMatches, token).catch(
      () => false,
    );
    // Keep the matches found so far.
    if (!isComplete && !token.cancelled) changeSearch(view, () => ({ status: 'error' }));
  };
  const timer = setTimeout(search, DEBOUNCE_MS);
  const unsubscribe = onBackOnline(() => {
    if (view.store.getState().search?.status !== 'error') return;
    setLoading();
    void search();
  });
  return () => {
    token.cancelled = true;
    clearTimeout(timer);
    unsubscribe();
  };
}
