import { createContext, type ReactNode, use } from 'react';
import { Pressable, type PressableProps, View } from 'react-native';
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

/** Contents with buttons of their own, which rest in the same way. */
export function Pickable({ children }: { children: ReactNode }) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  return <View pointerEvents={selecting ? 'none' : 'auto'}>{children}</View>;
}
