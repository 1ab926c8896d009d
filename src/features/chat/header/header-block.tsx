import type { ChatOrigin } from '../actions/leave-chat';
import { useChatState } from '../chat-view';
import { SearchHeader } from '../search/search-header';
import { ChatHeader } from './chat-header';
import { SelectionHeader } from './selection-header';

export function HeaderBlock({ origin }: { origin: ChatOrigin }) {
  const isSearching = useChatState((state) => state.search !== null);
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  if (isSearching) return <SearchHeader />;
  return isSelecting ? <SelectionHeader /> : <ChatHeader origin={origin} />;
}
