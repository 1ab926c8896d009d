import { useEffect } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { returnToList } from '../actions/leave-chat';
import { useChatView } from '../contract';

/** A hidden chat closes with its folder. */
export function useHiddenChatGuard() {
  const view = useChatView();
  const revealed = useHiddenChatsStore((state) => state.revealed);
  const isHidden = useConversationListStore((state) => state.secretIds.has(view.chatId));
  useEffect(() => {
    if (isHidden && !revealed) returnToList(view);
  }, [isHidden, revealed, view]);
}
