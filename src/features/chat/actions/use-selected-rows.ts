import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { unselect } from './select';

/** Returns the selected messages that are loaded. Deselects messages that are deleted meanwhile. */
export function useSelectedRows(): MessageRow[] {
  const view = useChatView();
  const selectedIds = useChatState((state) => state.selectedIds);
  const loaded = useMessageStore((state) => state.byConversation[view.chatId]?.rows);
  const picked = (loaded ?? []).filter(({ messageId }) => messageId && selectedIds?.has(messageId));
  const goneId = picked.find(({ isDeleted }) => isDeleted)?.messageId;
  useEffect(() => {
    if (goneId) unselect(view, goneId);
  }, [view, goneId]);
  return picked.filter(({ isDeleted }) => !isDeleted);
}
