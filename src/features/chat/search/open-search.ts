import type { ChatSearch, ChatView } from '../chat-view';
import { confirmDiscardRecording } from '../confirm-discard-recording';

/** Creates a search that lists the matches of the query or, without one, waits for input. */
export const createSearch = (query = ''): ChatSearch => ({
  query,
  isListOpen: query !== '',
  matches: [],
  activeIndex: 0,
  jumps: 0,
  status: 'success',
});

export const openChatSearch = (view: ChatView, query?: string): void =>
  confirmDiscardRecording(view, () =>
    view.store.setState({ search: createSearch(query), emojiPanelOpen: false }),
  );

export function closeChatSearch(view: ChatView): void {
  // The match no longer needs its highlight.
  view.store.setState({ search: null, highlight: null });
}

export function changeSearch(view: ChatView, change: (search: ChatSearch) => Partial<ChatSearch>): void {
  view.store.setState(({ search }) => ({ search: search && { ...search, ...change(search) } }));
}

/** Closes the list of matches and scrolls the timeline to one of them. */
export const showMatch = (view: ChatView, getIndex: (search: ChatSearch) => number) =>
  changeSearch(view, (search) => ({
    activeIndex: getIndex(search),
    isListOpen: false,
    jumps: search.jumps + 1,
  }));
