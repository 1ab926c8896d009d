import type { ViewProps } from 'react-native';

/** For views with their own gesture: keys and screen readers activate them like a button. */
export function accessibleButtonProps(label: string, onPress: () => void): ViewProps {
  return {
    accessible: true,
    focusable: true,
    accessibilityRole: 'button',
    accessibilityLabel: label,
    onAccessibilityTap: onPress,
    onKeyDown: (event) => {
      const { key } = event.nativeEvent;
      if (key !== 'Enter' && key !== ' ') return;
      event.preventDefault();
      onPress();
    },
  };
}
