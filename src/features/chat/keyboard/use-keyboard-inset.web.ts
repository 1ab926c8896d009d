/** Browsers shrink the page itself. */
export const useKeyboardInset = () => 0;
