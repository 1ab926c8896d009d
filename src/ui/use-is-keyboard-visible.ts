import { useKeyboardState } from 'react-native-keyboard-controller';

export const useIsKeyboardVisible = (): boolean => useKeyboardState((state) => state.isVisible);
