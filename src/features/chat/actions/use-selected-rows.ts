import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { unselect } from './select';

/** Returns the selected messages that are loaded. Deselects messages that are deleted meanwhile. */
export function useSelectedRows(): MessageRow[] {
  const view = useChatView();
  const selectedIds = useChatState((state) => state.selectedIds);
  const loadedRows = useMessageStore((state) => state.byConversation[view.chatId]?.rows);
  const selectedRows = (loadedRows ?? []).filter(({ messageId }) => messageId && selectedIds?.has(messageId));
  const deletedId = selectedRows.find(({ isDeleted }) => isDeleted)?.messageId;
  useEffect(() => {
    if (deletedId) unselect(view, deletedId);
  }, [view, deletedId]);
  return selectedRows.filter(({ isDeleted }) => !isDeleted);
}
