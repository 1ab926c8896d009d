import { ActivityIndicator, Pressable, type StyleProp, Text, type ViewStyle } from 'react-native';
import { pressFade } from './press-fill';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

interface WideButtonProps {
  label: string;
  onPress(): void;
  disabled?: boolean;
  /** A spinner in place of the label. */
  busy?: boolean;
  /** A quiet button in the danger colour. */
  destructive?: boolean;
  /** The way out beside it. */
  quiet?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The button that finishes a sheet or a page. */
export function WideButton(props: WideButtonProps) {
  const { label, onPress, disabled, busy, destructive, quiet, style } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade([
        styles.button,
        (quiet || destructive) && styles.quiet,
        disabled && styles.disabled,
        style,
      ])}
      disabled={disabled || busy}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      {busy ? (
        <ActivityIndicator color={destructive ? colors.danger : colors.onAccent} />
      ) : (
        <Text style={[styles.label, quiet && styles.quietLabel, destructive && styles.destructive]}>
          {label}
        </Text>
      )}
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
  quietLabel: { color: colors.accent },
  destructive: { color: colors.danger },
}));
