import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { onChatsVanished, tellCommentsVanished } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { type ChatOrigin, leaveChat, parentPlace } from '../actions/leave-chat';
import { offerUnsentText } from '../actions/unsent-text';
import { useChatState, useChatView } from '../contract';

const CLOSED = 'Комментарии закрыты';

/** Leaves the comments once they are closed, or deleted along with their post or its chat. */
export function useCommentsEnd(areGone: boolean, origin: ChatOrigin) {
  const view = useChatView();
  // The only sign may be that the server refuses to load them.
  const areRefused = useChatState((state) => state.loadError !== null && parentPlace(state) !== null);
  const isFocused = useIsFocused();
  const mustClose = (areGone || areRefused) && isFocused;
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
      onChatsVanished((chats) => {
        const parent = parentPlace(view.store.getState());
        if (!parent || !chats.has(parent.chatId)) return;
        toast(CLOSED);
        if (!chats.has(view.chatId)) tellCommentsVanished(view.chatId);
      }),
    [view],
  );
}
