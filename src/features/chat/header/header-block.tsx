import type { ChatOrigin } from '../actions/leave-chat';
import { useChatState } from '../chat-view';
import { SearchHeader } from '../search/search-header';
import { ChatHeader } from './chat-header';
import { SelectionHeader } from './selection-header';

export function HeaderBlock({ origin }: { origin: ChatOrigin }) {
  const searching = useChatState((state) => state.search !== null);
  const selecting = useChatState((state) => state.selectedIds !== null);
  if (searching) return <SearchHeader />;
  return selecting ? <SelectionHeader /> : <ChatHeader origin={origin} />;
}
