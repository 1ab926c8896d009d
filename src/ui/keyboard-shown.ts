import { useKeyboardState } from 'react-native-keyboard-controller';

/** Whether the keyboard is on the screen. */
export const useKeyboardShown = (): boolean => useKeyboardState((state) => state.isVisible);
