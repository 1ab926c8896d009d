import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { unselect } from './select';

/** The picked messages, as far as they are loaded. Who deletes one meanwhile takes it out of them. */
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
