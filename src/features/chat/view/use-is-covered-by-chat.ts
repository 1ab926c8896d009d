import { useIsFocused } from 'expo-router';
import { useLayoutEffect } from 'react';
import { createStackStore, useStackEntry } from '@/ui/stack-store';

/** The chats whose screens have slid in, topmost last. */
const useOpenChats = createStackStore();

/** Whether another chat covers all of this one, from when it has slid in until it starts to leave. */
export function useIsCoveredByChat(hasComeIn: boolean): boolean {
  const chat = useStackEntry(useOpenChats, hasComeIn);
  const isInFront = useIsFocused();
  // A notification can bring it back to the front from below the others.
  useLayoutEffect(() => {
    if (!hasComeIn || !isInFront) return;
    useOpenChats.setState(({ pile }) => ({ pile: [...pile.filter((other) => other !== chat), chat] }));
  }, [chat, hasComeIn, isInFront]);
  return useOpenChats(({ pile }) => pile.includes(chat) && pile.at(-1) !== chat);
}
