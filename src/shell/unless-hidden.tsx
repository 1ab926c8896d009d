import type { ComponentType, ReactNode } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';

interface UnlessHiddenProps {
  chatId: string;
  /** Stands there until the device has told which chats are hidden: a stuck one takes its time. */
  Meanwhile: ComponentType;
  children?: ReactNode;
}

/** Around every page of a chat, in which a browser may begin: nothing of a hidden one is drawn while their folder is closed. */
export function UnlessHidden({ chatId, Meanwhile, children }: UnlessHiddenProps) {
  const isRevealed = useHiddenChatsStore(({ revealed }) => revealed);
  const isHidden = useConversationListStore(({ secretIds }) => secretIds.has(chatId));
  const isKnown = useConversationListStore(({ isLoadingInitial }) => !isLoadingInitial);
  if (!isKnown) return <Meanwhile />;
  return isRevealed || !isHidden ? children : null;
}
