import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { dismissNotificationsForConversation, setActiveConversation } from '@/session/notifications';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { loadDetail } from './use-chat-detail';

/** Asks for the chat's messages once, as soon as it is known what the chat is. */
export function useOpening(hasTarget: boolean) {
  const view = useChatView();
  const isKnown = useChatState(({ detail }) => detail !== null);
  const open = useEffectEvent(() => {
    void useMessageStore.getState().openConversation(view.context(), { atEnd: hasTarget });
    view.store.setState({ isOpened: true });
  });
  useEffect(() => {
    if (isKnown && !view.store.getState().isOpened) open();
  }, [isKnown, view]);
}

/** While the screen is in front, its chat is the one whose arrivals count as read at its end. */
export function useChatFocus() {
  const view = useChatView();
  const isLeaving = useChatState((state) => state.isLeaving);
  const focused = useIsFocused() && !isLeaving;
  // Another type, key state or person makes another context for the store.
  const contextKey = useChatState(({ detail }) =>
    [detail?.type, detail?.groupStateVersion, detail?.participant?.id].join(),
  );

  const enter = useEffectEvent(() => {
    const store = useMessageStore.getState();
    const { atLiveEnd } = view.store.getState();
    void loadDetail(view);
    store.setActiveConversation(view.chatId, view.context());
    // The store takes a chat it makes active to stand at its end: say where the reader really is.
    store.setActiveConversationAtBottom(atLiveEnd ?? false);
    void dismissNotificationsForConversation(view.chatId);
    setActiveConversation(view.chatId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store must hear of another context
  useEffect(() => {
    if (!focused) return;
    enter();
    return () => {
      const store = useMessageStore.getState();
      // Another chat that has opened above this one may be the active one already.
      if (store.activeConversationId !== null && store.activeConversationId !== view.chatId) return;
      store.setActiveConversation(null);
      setActiveConversation(null);
    };
  }, [focused, contextKey, view]);

  // Only the chats visited last keep their messages in memory, and what a notification has prepared asks no server.
  const comeBack = useEffectEvent(() => {
    const { byConversation, openConversation } = useMessageStore.getState();
    const timeline = byConversation[view.chatId];
    const { isOpened } = view.store.getState();
    if (isOpened && (!timeline || timeline.unreadAnchorPending)) void openConversation(view.context());
  });
  const isThere = useRef(false);
  useEffect(() => {
    if (focused && isThere.current) comeBack();
    isThere.current = true;
  }, [focused]);
}
