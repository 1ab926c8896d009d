import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

/** The chats that have come in, the topmost last. */
const useOpenChats = create<{ chats: object[] }>(() => ({ chats: [] }));

/** Whether another chat lies over all of this one, since it has come in and until it begins to leave. */
export function useIsBelowChat(hasComeIn: boolean): boolean {
  const [chat] = useState(() => ({}));
  useLayoutEffect(() => {
    if (!hasComeIn) return;
    useOpenChats.setState(({ chats }) => ({ chats: [...chats, chat] }));
    return () => useOpenChats.setState(({ chats }) => ({ chats: chats.filter((other) => other !== chat) }));
  }, [chat, hasComeIn]);
  return useOpenChats(({ chats }) => chats.includes(chat) && chats.at(-1) !== chat);
}
