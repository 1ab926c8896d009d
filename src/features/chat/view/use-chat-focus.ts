import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { dismissNotificationsForConversation, setActiveConversation } from '@/session/notifications';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { loadDetail } from './use-chat-detail';

/** Requests the chat's messages once, as soon as its details are known. */
export function useOpenConversation(hasTarget: boolean) {
  const view = useChatView();
  const hasDetail = useChatState(({ detail }) => detail !== null);
  const open = useEffectEvent(() => {
    // With a target, the first unread message is not needed: the timeline jumps to the target.
    void useMessageStore.getState().openConversation(view.context(), { atEnd: hasTarget });
    view.store.setState({ isOpened: true });
  });
  useEffect(() => {
    if (hasDetail && !view.store.getState().isOpened) open();
  }, [hasDetail, view]);
}

/** While the screen is in front, messages that arrive at the end of its chat count as read. */
export function useChatFocus() {
  const view = useChatView();
  const isLeaving = useChatState((state) => state.isLeaving);
  const isFocused = useIsFocused() && !isLeaving;
  // A different type, key state or person requires a new context for the store.
  const contextKey = useChatState(({ detail }) =>
    [detail?.type, detail?.groupStateVersion, detail?.participant?.id].join(),
  );

  const activateChat = useEffectEvent(() => {
    const store = useMessageStore.getState();
    const { atLiveEnd } = view.store.getState();
    void loadDetail(view);
    store.setActiveConversation(view.chatId, view.context());
    // The store assumes that a chat it activates is at its end: report the actual position.
    store.setActiveConversationAtBottom(atLiveEnd ?? false);
    void dismissNotificationsForConversation(view.chatId);
    setActiveConversation(view.chatId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store needs each new context
  useEffect(() => {
    if (!isFocused) return;
    activateChat();
    return () => {
      const store = useMessageStore.getState();
      // Another chat that has opened on top of this one may already be the active one.
      if (store.activeConversationId !== null && store.activeConversationId !== view.chatId) return;
      store.setActiveConversation(null);
      setActiveConversation(null);
    };
  }, [isFocused, contextKey, view]);

  // Only recent chats keep their messages, and a chat that a notification has prepared has not requested any.
  const reopen = useEffectEvent(() => {
    const { byConversation, openConversation } = useMessageStore.getState();
    const timeline = byConversation[view.chatId];
    const { isOpened } = view.store.getState();
    if (isOpened && (!timeline || timeline.unreadAnchorPending)) void openConversation(view.context());
  });
  const wasFocused = useRef(false);
  useEffect(() => {
    if (isFocused && wasFocused.current) reopen();
    wasFocused.current = true;
  }, [isFocused]);
}
