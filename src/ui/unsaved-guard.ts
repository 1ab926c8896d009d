import { router, useNavigation, usePreventRemove } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ownUserId } from '@/core/current-account';
import { confirmAction, useAppAlertStore } from '@/store/alert-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { addUnsavedWork } from '@/store/unsaved-work';
import { useFreezeLayout } from './freeze-layout';

export const askToLeave = (leave: () => void) =>
  confirmAction('Выйти без сохранения?', undefined, 'Выйти', leave);

/**
 * While `active`, something here would be lost with its screen: the screen stays unless the user confirms in
 * `ask`. Returns the function with which its own buttons leave.
 */
export function useUnsavedGuard(active: boolean, ask: (leave: () => void) => void = askToLeave) {
  useFreezeLayout(active);
  const onAsk = useEffectEvent(ask);
  useEffect(() => {
    if (!active) return;
    return addUnsavedWork((leave) => onAsk(leave));
  }, [active]);
  return active ? ask : (leave: () => void) => leave();
}

/**
 * The same for what a whole screen would lose, in whichever way it is left. Call the returned function after
 * saving: the screen may then close. There is no question at the end of the session, or when the hidden chats
 * close while one of them is open below this screen: otherwise anyone holding the device could go on reading
 * it.
 */
export function useUnsavedScreenGuard(active: boolean): () => void {
  const alertKey = useRef('');
  useEffect(() => {
    if (!active) return;
    const removeUnsavedWork = addUnsavedWork(); // otherwise a chat below would keep the browser from asking
    return () => {
      removeUnsavedWork();
      useAppAlertStore.getState().withdraw(alertKey.current); // it may have been saved while the question was open
    };
  }, [active]);
  const navigation = useNavigation();
  const [wereRevealed] = useState(() => useHiddenChatsStore.getState().revealed);
  return usePreventRemove(active, ({ data, repeat }) => {
    const isHiding =
      wereRevealed && !useHiddenChatsStore.getState().revealed && data.action.type === 'POP_TO';
    if (!ownUserId() || isHiding) repeat();
    else if (navigation.isFocused()) alertKey.current = askToLeave(repeat);
    else router.back(); // a chat above it, for example from a notification, was leading to the list
  });
}
