import { createPile, useOnTop } from '@/ui/pile';

/** The chats whose screens have slid in, the topmost last. */
const useOpenChats = createPile();

/** Whether another chat lies over all of this one, since it has come in and until it begins to leave. */
export function useIsBelowChat(hasComeIn: boolean): boolean {
  const chat = useOnTop(useOpenChats, hasComeIn);
  return useOpenChats(({ pile }) => pile.includes(chat) && pile.at(-1) !== chat);
}
