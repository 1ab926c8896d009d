import { createContext, use } from 'react';
import { Pressable, type PressableProps } from 'react-native';
import { useChatState } from '../contract';

/** What holding a finger on the message does. */
export const HoldingContext = createContext<(() => void) | undefined>(undefined);

/**
 * A button inside a message. Held, it does what the rest of the message does. While messages are picked it rests, and
 * the press picks the message.
 */
export function BubbleButton(props: PressableProps) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  return (
    <Pressable
      accessibilityRole="button"
      onLongPress={use(HoldingContext)}
      {...props}
      pointerEvents={selecting ? 'none' : 'auto'}
    />
  );
}
