import type { ChatView } from '../contract';

/** With a text, its matches are listed at once; without one, the field waits for it. */
export function openChatSearch(view: ChatView, query = ''): void {
  view.composer?.blur();
  view.store.setState({
    search: { query, asList: query !== '', matches: [], active: 0, isSearching: false },
  });
}

export function closeChatSearch(view: ChatView): void {
  view.store.setState({ search: null });
}
