/** Browsers make room for the keyboard themselves. */
export const useKeyboardHeight = (_isWatched: boolean): number => 0;
