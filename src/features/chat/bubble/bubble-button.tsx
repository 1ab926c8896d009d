import { Pressable, type PressableProps } from 'react-native';
import { useChatState } from '../contract';

/** A button inside a message. While messages are picked it rests, and the press picks the message. */
export function BubbleButton(props: PressableProps) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  return <Pressable accessibilityRole="button" {...props} pointerEvents={selecting ? 'none' : 'auto'} />;
}
