import type { ChatOrigin } from '../actions/leave-chat';
import { useChatState } from '../contract';
import { ChatHeader } from './chat-header';
import { SelectionHeader } from './selection-header';

export function HeaderBlock({ origin }: { origin: ChatOrigin }) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  return selecting ? <SelectionHeader /> : <ChatHeader origin={origin} />;
}
