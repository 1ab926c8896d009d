import { router, useNavigation, usePreventRemove } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ownUserId } from '@/core/this-account';
import { askBefore, useAppAlertStore } from '@/store/alert-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { addUnsavedWork } from '@/store/unsaved-work';
import { useSteadyLayout } from './steady-layout';

export const askToLeave = (leave: () => void) =>
  askBefore('Выйти без сохранения?', undefined, 'Выйти', leave);

/**
 * While something here would be lost with its screen: that stays, unless somebody says yes to `ask`. Answers how its own
 * buttons leave.
 */
export function useUnsaved(active: boolean, ask: (leave: () => void) => void = askToLeave) {
  useSteadyLayout(active);
  const askNow = useEffectEvent(ask);
  useEffect(() => {
    if (!active) return;
    return addUnsavedWork((leave) => askNow(leave));
  }, [active]);
  return active ? ask : (leave: () => void) => leave();
}

/**
 * The same for what a screen of its own would lose, whichever way it is left. Call the answer once it is saved: the screen
 * may go then. At the end of the session, and when the hidden chats close with one below, it goes unasked, or whoever has
 * the device would go on reading it.
 */
export function useUnsavedScreen(active: boolean): () => void {
  const asker = useRef('');
  useEffect(() => {
    if (!active) return;
    const end = addUnsavedWork(); // or a chat below would keep the browser from asking
    return () => {
      end();
      useAppAlertStore.getState().withdraw(asker.current); // it may have been saved under the question
    };
  }, [active]);
  const navigation = useNavigation();
  const [wereRevealed] = useState(() => useHiddenChatsStore.getState().revealed);
  return usePreventRemove(active, ({ data, repeat }) => {
    const isHiding =
      wereRevealed && !useHiddenChatsStore.getState().revealed && data.action.type === 'POP_TO';
    if (!ownUserId() || isHiding) repeat();
    else if (navigation.isFocused()) asker.current = askToLeave(repeat);
    else router.back(); // a chat above it, say from a notification, led to the list
  });
}
