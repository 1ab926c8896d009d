/** Phones have a back button instead. */
export function useChatEscape(_onEscape: () => void) {}
