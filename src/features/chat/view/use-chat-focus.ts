import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { dismissNotificationsForConversation, setActiveConversation } from '@/session/notifications';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { loadDetail } from './use-chat-detail';

/** While the screen is in front, its chat is the one whose arrivals count as read at once. */
export function useChatFocus(unreadCount: number) {
  const view = useChatView();
  const focused = useIsFocused() || view.embedded;
  const hasDetail = useChatState((state) => state.detail !== null);
  // Another type, key state or person makes another context for the store.
  const contextKey = useChatState(({ detail }) =>
    [detail?.type, detail?.groupStateVersion, detail?.participant?.id].join(),
  );

  const open = useEffectEvent(() => {
    const store = useMessageStore.getState();
    const known = store.byConversation[view.chatId];
    void store.openConversation(view.context(), {
      unreadCount: known && !known.isLoadingInitial ? 0 : unreadCount,
    });
  });
  useEffect(() => {
    if (hasDetail) open();
  }, [hasDetail]);

  const enter = useEffectEvent(() => {
    const store = useMessageStore.getState();
    void loadDetail(view);
    store.setActiveConversation(view.chatId, view.context());
    // The store takes a chat it makes active to stand at its end: say where the reader really is.
    store.setActiveConversationAtBottom(view.store.getState().atLiveEnd);
    if (hasDetail && !store.byConversation[view.chatId])
      void store.openConversation(view.context(), { unreadCount: 0 });
    void dismissNotificationsForConversation(view.chatId);
    setActiveConversation(view.chatId);
  });
  useEffect(() => {
    if (!focused || !contextKey) return;
    enter();
    return () => {
      if (useMessageStore.getState().activeConversationId === view.chatId) {
        useMessageStore.getState().setActiveConversation(null);
      }
      setActiveConversation(null);
    };
  }, [focused, contextKey, view]);
}
