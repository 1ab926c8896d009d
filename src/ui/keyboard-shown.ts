import { useKeyboardState } from 'react-native-keyboard-controller';

export const useKeyboardShown = (): boolean => useKeyboardState((state) => state.isVisible);
