import { Pressable, type PressableProps, StyleSheet } from 'react-native';

interface PressableOverlayProps extends Pick<PressableProps, 'onPress' | 'onLongPress'> {
  /** For screen readers. */
  label: string;
}

/**
 * Covers a box and takes its taps, instead of anything rendered before it. Separate buttons come after it,
 * because browsers do not support nested buttons. Without `onPress`, taps go to the message.
 */
export function PressableOverlay({ label, onPress, onLongPress }: PressableOverlayProps) {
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
