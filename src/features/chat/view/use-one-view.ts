import { useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';
import { perWorld } from '@/core/account-store';
import { useWidePaneStore } from '@/store/layout-store';
import type { ChatView } from '../contract';
import { type ChatViewInputs, createChatView } from './create-chat-view';

/** The view that is on its way from the whole screen to the pane beside the list, or back. */
const moving = perWorld(() => ({ view: null as ChatView | null }));

/**
 * An open chat has one view. In a window that becomes wide or narrow it is drawn in another place, and goes on there as
 * it was.
 */
export function useOneView(inputs: ChatViewInputs, wish: string): ChatView {
  const { chatId, embedded } = inputs;
  const [view] = useState(() => {
    const moved = moving().view;
    if (moved?.chatId !== chatId) return createChatView(inputs);
    // Each place gives the same wish a time of its own.
    moved.store.setState(({ lastShown }) => ({ lastShown: lastShown && { ...lastShown, wish } }));
    return Object.assign(moved, { embedded });
  });
  const navigation = useNavigation();
  useEffect(() => {
    const way = moving();
    way.view = null;
    return () => {
      // A chat that was closed has already left the pane, or the stack, when this runs. One that only moves has not.
      const isOpen = embedded ? useWidePaneStore.getState().chatId === chatId : navigation.isFocused();
      way.view = isOpen ? view : null;
    };
  }, [view, chatId, embedded, navigation]);
  return view;
}
