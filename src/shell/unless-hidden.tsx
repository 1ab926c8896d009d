import type { ReactNode } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';

/**
 * Around every page of a chat, in which a browser may begin: nothing of a hidden one is drawn while their folder is closed,
 * and nothing at all before the device has told which ones are hidden.
 */
export function UnlessHidden({ chatId, children }: { chatId: string; children?: ReactNode }) {
  const isRevealed = useHiddenChatsStore(({ revealed }) => revealed);
  const mayBeHidden = useConversationListStore(
    ({ isLoadingInitial, secretIds }) => isLoadingInitial || secretIds.has(chatId),
  );
  return isRevealed || !mayBeHidden ? children : null;
}
