import type { ComponentType, ReactNode } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';

interface UnlessHiddenProps {
  chatId: string;
  /** Drawn until the list of chats is read, which says which ones are hidden. */
  Meanwhile: ComponentType;
  children?: ReactNode;
}

/** Around every page of a chat: a browser may open a hidden one by its address, and shows nothing until they are revealed. */
export function UnlessHidden({ chatId, Meanwhile, children }: UnlessHiddenProps) {
  const isRevealed = useHiddenChatsStore(({ revealed }) => revealed);
  const isHidden = useConversationListStore(({ secretIds }) => secretIds.has(chatId));
  const isKnown = useConversationListStore(({ isLoadingInitial }) => !isLoadingInitial);
  if (!isKnown) return <Meanwhile />;
  return isRevealed || !isHidden ? children : null;
}
