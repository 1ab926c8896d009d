import type { ReactNode } from 'react';
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { pressFill } from '@/ui/press-fill';
import { useTheme } from '@/ui/theme/use-theme';

interface RowWithButtonProps {
  /** Accessibility label of the row. */
  label: string;
  style: StyleProp<ViewStyle>;
  disabled?: boolean;
  onPress(): void;
  button: ReactNode;
  children: ReactNode;
}

/** A row whose pressable area is behind its content, because browsers do not support nested buttons. */
export function RowWithButton({ label, style, disabled, onPress, button, children }: RowWithButtonProps) {
  const { colors } = useTheme();
  return (
    <View style={style}>
      <Pressable
        style={pressFill(StyleSheet.absoluteFill, colors.fillSubtle)}
        disabled={disabled}
        onPress={onPress}
        accessibilityRole="button"
        accessibilityLabel={label}
      />
      <View style={styles.content} aria-hidden>
        {children}
      </View>
      {button}
    </View>
  );
}

const styles = StyleSheet.create({
  content: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    pointerEvents: 'none',
  },
});
