/** Browsers make the page itself smaller. */
export const useKeyboardRoom = () => 0;
