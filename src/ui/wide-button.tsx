import { Pressable, type StyleProp, Text, type ViewStyle } from 'react-native';
import { pressFade } from './press-fill';
import { makeStyles } from './theme/make-styles';

interface WideButtonProps {
  label: string;
  onPress(): void;
  disabled?: boolean;
  /** A quiet button in the danger colour. */
  destructive?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The button that finishes a sheet or a page. */
export function WideButton({ label, onPress, disabled, destructive, style }: WideButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      style={pressFade([styles.button, destructive && styles.quiet, disabled && styles.disabled, style])}
      disabled={disabled}
      onPress={onPress}
      accessibilityRole="button"
    >
      <Text style={[styles.label, destructive && styles.destructive]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    alignSelf: 'stretch',
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: colors.accent,
  },
  quiet: { backgroundColor: 'transparent' },
  disabled: { opacity: 0.5 },
  label: { color: colors.onAccent, fontSize: 16, lineHeight: 22, fontWeight: '600' },
  destructive: { color: colors.danger },
}));
