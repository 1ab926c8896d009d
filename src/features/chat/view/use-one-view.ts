import { useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';
import { perWorld } from '@/core/account-store';
import { useWidePaneStore } from '@/store/layout-store';
import type { ChatView } from '../contract';
import { type ChatViewInputs, createChatView } from './create-chat-view';

/** Has left its screen for the pane beside the list, or the other way round. */
const moving = perWorld(() => ({ view: null as ChatView | null }));

/**
 * An open chat has one view. In a window that becomes wide or narrow it is drawn in another place, and goes on there as
 * it was.
 */
export function useOneView(inputs: ChatViewInputs): ChatView {
  const { chatId, embedded } = inputs;
  const [view] = useState(() => {
    const moved = moving().view;
    return moved?.chatId === chatId ? Object.assign(moved, { embedded }) : createChatView(inputs);
  });
  const navigation = useNavigation();
  useEffect(() => {
    const way = moving();
    way.view = null;
    return () => {
      // Whoever closes a chat takes it out of the pane, or off the stack, before its view goes.
      const isOpen = embedded ? useWidePaneStore.getState().chatId === chatId : navigation.isFocused();
      way.view = isOpen ? view : null;
    };
  }, [view, chatId, embedded, navigation]);
  return view;
}
