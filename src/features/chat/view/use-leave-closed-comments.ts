import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { notifyCommentsRemoved, onChatsRemoved } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { type ChatOrigin, getParentPost, leaveChat } from '../actions/leave-chat';
import { offerUnsentText } from '../actions/unsent-text';
import { useChatState, useChatView } from '../chat-view';

const CLOSED = 'Комментарии закрыты';

/** Leaves the comments once they are closed, or deleted along with their post or its chat. */
export function useLeaveClosedComments(areClosed: boolean, origin: ChatOrigin) {
  const view = useChatView();
  // The only sign of closed comments may be that the server refuses to load them.
  const isAccessDenied = useChatState((state) => state.loadError !== null && getParentPost(state) !== null);
  const isFocused = useIsFocused();
  const mustClose = (areClosed || isAccessDenied) && isFocused;
  const close = useEffectEvent(() => {
    toast(CLOSED);
    offerUnsentText(view);
    leaveChat(view, origin);
  });
  useEffect(() => {
    if (mustClose) close();
  }, [mustClose]);

  useEffect(
    () =>
      onChatsRemoved((chatIds) => {
        const parent = getParentPost(view.store.getState());
        if (!parent || !chatIds.has(parent.chatId)) return;
        toast(CLOSED);
        if (!chatIds.has(view.chatId)) notifyCommentsRemoved(view.chatId);
      }),
    [view],
  );
}
