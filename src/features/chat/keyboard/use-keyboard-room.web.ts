/** Browsers shrink the page itself. */
export const useKeyboardRoom = () => 0;
