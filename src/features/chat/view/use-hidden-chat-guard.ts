import { router } from 'expo-router';
import { useEffect } from 'react';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/ui/wide-layout';
import { useChatView } from '../contract';

/** A hidden chat closes with its folder. */
export function useHiddenChatGuard() {
  const { chatId, embedded } = useChatView();
  const revealed = useHiddenChatsStore((state) => state.revealed);
  const isHidden = useConversationListStore((state) => state.secretIds.has(chatId));
  useEffect(() => {
    if (!isHidden || revealed) return;
    if (embedded) useWidePaneStore.getState().clear();
    else if (router.canGoBack()) router.dismissTo('/chats');
    else router.replace('/chats');
  }, [isHidden, revealed, embedded]);
}
