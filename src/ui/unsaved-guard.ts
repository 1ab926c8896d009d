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
 * Keeps the screen open while `active`, because its unsaved work would be lost, unless the user agrees in
 * `confirmLeave`. Returns the function with which the screen's own buttons leave.
 */
export function useUnsavedGuard(active: boolean, confirmLeave: (leave: () => void) => void = askToLeave) {
  useFreezeLayout(active);
  const onLeave = useEffectEvent(confirmLeave);
  useEffect(() => {
    if (!active) return;
    return addUnsavedWork((leave) => onLeave(leave));
  }, [active]);
  return active ? confirmLeave : (leave: () => void) => leave();
}

/**
 * Asks for confirmation before a whole screen with unsaved work closes, for whatever reason. Call the
 * returned function after saving, so that the screen can close. It closes without a question when the session
 * ends, and when the hidden chats are hidden again while one of them is open below it: otherwise anyone
 * holding the device could keep reading that chat.
 */
export function useUnsavedScreenGuard(active: boolean): () => void {
  const alertKey = useRef('');
  useEffect(() => {
    if (!active) return;
    // Otherwise a chat below this screen suppresses the browser's prompt.
    const removeUnsavedWork = addUnsavedWork();
    return () => {
      removeUnsavedWork();
      // It may have been saved while the question was open.
      useAppAlertStore.getState().withdraw(alertKey.current);
    };
  }, [active]);
  const navigation = useNavigation();
  const [wereChatsRevealed] = useState(() => useHiddenChatsStore.getState().revealed);
  return usePreventRemove(active, ({ data, repeat }) => {
    const isHidingChats =
      wereChatsRevealed && !useHiddenChatsStore.getState().revealed && data.action.type === 'POP_TO';
    if (!ownUserId() || isHidingChats) repeat();
    else if (navigation.isFocused()) alertKey.current = askToLeave(repeat);
    else router.back(); // closes only the chat above this screen, which was returning to the list
  });
}
