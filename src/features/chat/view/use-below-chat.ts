import { useIsFocused } from 'expo-router';
import { useLayoutEffect } from 'react';
import { createPile, useOnTop } from '@/ui/pile';

/** The chats whose screens have slid in, topmost last. */
const useOpenChats = createPile();

/** Whether another chat covers all of this one, from when it has slid in until it starts to leave. */
export function useIsBelowChat(hasComeIn: boolean): boolean {
  const chat = useOnTop(useOpenChats, hasComeIn);
  const isInFront = useIsFocused();
  // A notification can bring it back to the front from below the others.
  useLayoutEffect(() => {
    if (!hasComeIn || !isInFront) return;
    useOpenChats.setState(({ pile }) => ({ pile: [...pile.filter((other) => other !== chat), chat] }));
  }, [chat, hasComeIn, isInFront]);
  return useOpenChats(({ pile }) => pile.includes(chat) && pile.at(-1) !== chat);
}
