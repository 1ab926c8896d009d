import { useKeyboardState } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatState } from '../chat-view';

/** Returns how far the keyboard lifts the composer, which then covers that much more of the timeline. */
export function useKeyboardInset(): number {
  const { bottom } = useSafeAreaInsets();
  const height = useKeyboardState((state) => state.height);
  const panelHeight = useChatState((state) => state.panelHeight);
  return Math.max(0, height - Math.max(bottom, panelHeight));
}
