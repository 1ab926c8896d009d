import { useIsFocused } from 'expo-router';
import { useLayoutEffect } from 'react';
import { createStackStore, useStackEntry } from '@/ui/stack-store';

/** The chats whose screens have slid in, topmost last. */
const useOpenChats = createStackStore();

/** Returns whether another chat covers all of this one, from when it has slid in until it starts to leave. */
export function useIsCoveredByChat(isOpen: boolean): boolean {
  const chat = useStackEntry(useOpenChats, isOpen);
  const isFocused = useIsFocused();
  // A notification can bring a chat to the front from below the others.
  useLayoutEffect(() => {
    if (!isOpen || !isFocused) return;
    useOpenChats.setState(({ entries }) => ({
      entries: [...entries.filter((other) => other !== chat), chat],
    }));
  }, [chat, isOpen, isFocused]);
  return useOpenChats(({ entries }) => entries.includes(chat) && entries.at(-1) !== chat);
}
