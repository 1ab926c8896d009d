/** Browsers make room for the keyboard themselves. */
export const useKeyboardHeight = (_isEnabled: boolean): number => 0;
