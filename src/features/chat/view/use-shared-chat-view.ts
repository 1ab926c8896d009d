import { useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';
import { perAccountAndMode } from '@/core/account-store';
import { useWidePaneStore } from '@/store/layout-store';
import type { ChatView } from '../chat-view';
import { type ChatViewInputs, createChatView } from './create-chat-view';

/** The view that is moving between the full screen and the pane beside the list. */
const getMovingView = perAccountAndMode(() => ({ view: null as ChatView | null }));

/**
 * An open chat has a single view. When the window becomes wide or narrow, the chat renders in another place
 * and keeps its state.
 */
export function useSharedChatView(inputs: ChatViewInputs, jumpKey: string): ChatView {
  const { chatId, embedded } = inputs;
  const [view] = useState(() => {
    const existing = getMovingView().view;
    if (existing?.chatId !== chatId) return createChatView(inputs);
    // The route and the pane have different `jumpAt` times for the same jump: do not repeat it.
    existing.store.setState(({ lastShown }) => ({ lastShown: lastShown && { ...lastShown, jumpKey } }));
    return Object.assign(existing, { embedded });
  });
  const navigation = useNavigation();
  useEffect(() => {
    const slot = getMovingView();
    slot.view = null;
    return () => {
      // When this runs, a closed chat has already left the pane or the stack. One that only moves has not.
      const isOpen = embedded ? useWidePaneStore.getState().chatId === chatId : navigation.isFocused();
      slot.view = isOpen ? view : null;
    };
  }, [view, chatId, embedded, navigation]);
  return view;
}
