import { useIsFocused } from 'expo-router';
import { useEffect, useRef } from 'react';
import { getParentPost, returnToList } from '../actions/leave-chat';
import { useChatView } from '../chat-view';

/**
 * Skips the chat on the way back to it if the user has left it, or lost access, while another screen was on
 * top. The server may report that only after a reconnect. For comments, `useLeaveClosedComments` does this.
 */
export function useSkipInaccessibleChat() {
  const view = useChatView();
  const isFocused = useIsFocused();
  const wasCovered = useRef(false);
  useEffect(() => {
    if (!isFocused) return;
    const { store } = view;
    // The chat is loaded again, because the user may have regained access.
    if (wasCovered.current) store.setState({ loadError: null });
    const unsubscribe = store.subscribe((state, previous) => {
      const hasLostAccess = state.loadError !== null && previous.loadError === null && state.detail !== null;
      if (wasCovered.current && hasLostAccess && !getParentPost(state)) returnToList(view);
    });
    return () => {
      unsubscribe();
      wasCovered.current = true;
    };
  }, [isFocused, view]);
}
