import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';

/** The picked messages, as far as they are loaded. */
export function useSelectedRows(): MessageRow[] {
  const { chatId } = useChatView();
  const selectedIds = useChatState((state) => state.selectedIds);
  const loaded = useMessageStore((state) => state.byConversation[chatId]?.rows);
  return (loaded ?? []).filter(({ messageId }) => messageId && selectedIds?.has(messageId));
}
