/** Phones have a back button instead. */
export function useEscapeKey(_onEscape: () => void) {}
