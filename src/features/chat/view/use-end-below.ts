import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { onChatsVanished } from '@/store/conversation-list-store';
import { returnToListFromHere } from '../actions/leave-chat';
import { useChatView } from '../contract';
import { loadDetail } from './use-chat-detail';

/** A chat that was left, or closed to its reader, below another screen: the way back leads past it. */
export function useEndBelow() {
  const view = useChatView();
  const isFocused = useIsFocused();
  const [isGone, setGone] = useState(false);
  const hear = useEffectEvent((chats: ReadonlySet<string>) => {
    if (!isFocused && chats.has(view.chatId)) setGone(true); // in front it closes at once, as all screens do
  });
  useEffect(() => onChatsVanished(hear), []);
  useEffect(() => {
    if (!isGone || !isFocused) return;
    void loadDetail(view).then(() => {
      // Whoever was let in again stays.
      if (view.store.getState().loadError !== null) returnToListFromHere(view);
    });
  }, [isGone, isFocused, view]);
}
