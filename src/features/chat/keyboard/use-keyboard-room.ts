import { useKeyboardState } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatState } from '../contract';

/** The keyboard lies over the screen and lifts the composer: so much more of the timeline is covered. */
export function useKeyboardRoom(): number {
  const { bottom } = useSafeAreaInsets();
  const height = useKeyboardState((state) => state.height);
  const panelHeight = useChatState((state) => state.panelHeight);
  return Math.max(0, height - Math.max(bottom, panelHeight));
}
