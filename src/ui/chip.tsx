import { Pressable, type StyleProp, Text, type ViewStyle } from 'react-native';
import { pressFade } from './press-fill';
import { makeStyles } from './theme/make-styles';

interface ChipProps {
  label: string;
  isOn: boolean;
  /** `radio` if only one of the options can be on, otherwise `checkbox`. */
  role: 'radio' | 'checkbox';
  /** Shares the available width with the others. */
  grows?: boolean;
  onPress(): void;
  /** For its position, not its look. */
  style?: StyleProp<ViewStyle>;
}

/** A short option in a row of others. */
export function Chip({ label, isOn, role, grows, onPress, style }: ChipProps) {
  const styles = useStyles();
  return (
    <Pressable
      style={pressFade([styles.chip, grows && styles.grows, isOn && styles.on, style])}
      onPress={onPress}
      accessibilityRole={role}
      aria-checked={isOn}
    >
      <Text style={[styles.text, isOn && styles.onText]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  chip: {
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  grows: { flex: 1 },
  on: { backgroundColor: colors.accent },
  text: { color: colors.text, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  onText: { color: colors.onAccent },
}));
