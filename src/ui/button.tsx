import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, type StyleProp, Text, type ViewStyle } from 'react-native';
import type { GlyphName } from './glyphs';
import { hitArea } from './hit-area';
import { pressFade, pressFill } from './press-fill';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface ButtonProps {
  label: string;
  onPress: (() => void) | undefined;
  /**
   * `filled` completes a sheet or page, `quiet` is for less prominent buttons and small dialogs, `link` is
   * used among texts.
   */
  variant?: 'filled' | 'quiet' | 'danger' | 'link';
  icon?: GlyphName;
  /** For the end of a row or a dialog. */
  small?: boolean;
  /** Shows a spinner instead of the label. */
  busy?: boolean;
  disabled?: boolean;
  /** For its position, not its look. */
  style?: StyleProp<ViewStyle>;
}

function getShape({ variant, small }: ButtonProps) {
  if (variant === 'link') return small ? 'smallLink' : 'link';
  if (!small) return 'wide';
  return variant === 'quiet' || variant === 'danger' ? 'dialogButton' : 'pill';
}

/** A button with a text label. */
export function Button(props: ButtonProps) {
  const { label, onPress, variant = 'filled', icon, busy, disabled, style } = props;
  const styles = useStyles();
  const texts = useTextStyles();
  const { colors } = useTheme();
  const shape = getShape(props);
  const color = variant === 'filled' ? colors.onAccent : variant === 'danger' ? colors.danger : colors.accent;
  const buttonStyle = [
    styles[shape],
    variant === 'filled' && styles.filled,
    disabled && styles.disabled,
    style,
  ];
  return (
    <Pressable
      {...(variant === 'link' && hitArea(10))}
      style={shape === 'dialogButton' ? pressFill(buttonStyle, colors.fillSubtle) : pressFade(buttonStyle)}
      disabled={disabled || busy}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={busy}
    >
      {busy ? (
        <ActivityIndicator color={color} />
      ) : (
        <>
          {icon ? <Feather name={icon} size={18} color={color} /> : null}
          <Text style={[texts[shape], { flexShrink: 1, color }]}>{label}</Text>
        </>
      )}
    </Pressable>
  );
}

const CENTERED = { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 4 } as const;

const useStyles = makeStyles((colors) => ({
  wide: { ...CENTERED, alignSelf: 'stretch', minHeight: 48, borderRadius: 14 },
  pill: { ...CENTERED, minWidth: 92, minHeight: 32, paddingHorizontal: 14, borderRadius: 16 },
  dialogButton: { ...CENTERED, minHeight: 40, paddingHorizontal: 12, borderRadius: 10 },
  link: CENTERED,
  smallLink: CENTERED,
  filled: { backgroundColor: colors.accent },
  disabled: { opacity: 0.5 },
}));

const useTextStyles = makeStyles(() => ({
  wide: { fontSize: 16, lineHeight: 22, fontWeight: '600' },
  pill: { fontSize: 13, lineHeight: 18, fontWeight: '600' },
  dialogButton: { fontSize: 15, lineHeight: 20, fontWeight: '600' },
  link: { fontSize: 15, lineHeight: 20, fontWeight: '600' },
  smallLink: { fontSize: 14, lineHeight: 18, fontWeight: '600' },
}));
