import { createContext, type ReactNode, use } from 'react';
import { Pressable, type PressableProps, View } from 'react-native';
import { useChatState } from '../chat-view';

/** The long-press handler of the message. */
export const LongPressContext = createContext<(() => void) | undefined>(undefined);

/**
 * A button inside a message. A long press acts on the whole message. In selection mode the button is
 * disabled, and a tap selects the message.
 */
export function BubbleButton(props: PressableProps) {
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  return (
    <Pressable
      accessibilityRole="button"
      onLongPress={use(LongPressContext)}
      {...props}
      pointerEvents={isSelecting ? 'none' : 'auto'}
    />
  );
}

/** Disables content with its own buttons in selection mode. */
export function DisabledWhileSelecting({ children }: { children: ReactNode }) {
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  return <View pointerEvents={isSelecting ? 'none' : 'auto'}>{children}</View>;
}
