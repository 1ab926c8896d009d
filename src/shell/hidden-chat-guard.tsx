import type { ComponentType, ReactNode } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';

interface HiddenChatGuardProps {
  chatId: string;
  /** Rendered until the chat list has been read, which says which chats are hidden. */
  Placeholder: ComponentType;
  children?: ReactNode;
}

/**
 * Wraps every page of a chat. A browser may open a hidden chat by its URL: the page stays empty until the
 * hidden chats are revealed.
 */
export function HiddenChatGuard({ chatId, Placeholder, children }: HiddenChatGuardProps) {
  const isRevealed = useHiddenChatsStore(({ revealed }) => revealed);
  const isHidden = useConversationListStore(({ secretIds }) => secretIds.has(chatId));
  const areHiddenChatsKnown = useConversationListStore(({ isLoadingInitial }) => !isLoadingInitial);
  if (!areHiddenChatsKnown) return <Placeholder />;
  return isRevealed || !isHidden ? children : null;
}
