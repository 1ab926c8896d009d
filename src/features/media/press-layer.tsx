import { Pressable, type PressableProps, StyleSheet } from 'react-native';

interface PressLayerProps extends Pick<PressableProps, 'onPress' | 'onLongPress'> {
  /** Read aloud. */
  label: string;
}

/**
 * Takes the presses on a box from what stands before it there. Buttons of their own come after it: one button inside
 * another is none to a browser. Without a press it leaves them to the message.
 */
export function PressLayer({ label, onPress, onLongPress }: PressLayerProps) {
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : 'image'}
      accessibilityLabel={label}
      style={StyleSheet.absoluteFill}
      disabled={!onPress}
      onPress={onPress}
      onLongPress={onLongPress}
    />
  );
}
