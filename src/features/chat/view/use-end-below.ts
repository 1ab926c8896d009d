import { useIsFocused } from 'expo-router';
import { useEffect, useRef } from 'react';
import { parentPlace, returnToList } from '../actions/leave-chat';
import { useChatView } from '../contract';

/**
 * A chat that was left, or closed to its reader, below another screen: the way back leads past it. The server may say so
 * only later, when the line is back. Comments close by themselves.
 */
export function useEndBelow() {
  const view = useChatView();
  const isFocused = useIsFocused();
  const wasBelow = useRef(false);
  useEffect(() => {
    if (!isFocused) return;
    const { store } = view;
    // It is asked for anew: whoever was let in again stays.
    if (wasBelow.current) store.setState({ loadError: null });
    const stop = store.subscribe((state, before) => {
      const isRefused = state.loadError !== null && before.loadError === null && state.detail !== null;
      if (wasBelow.current && isRefused && !parentPlace(state)) returnToList(view);
    });
    return () => {
      stop();
      wasBelow.current = true;
    };
  }, [isFocused, view]);
}
