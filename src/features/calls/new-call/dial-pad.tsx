import { Pressable, Text, View } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Gap between the keys of a row. */
export const KEY_GAP = 24;
const ROWS = ['123', '456', '789', '*0+'].map((keys) => [...keys]);

interface DialPadProps {
  /** Size of each key. */
  size: number;
  disabled: boolean;
  onPressKey(key: string): void;
}

export function DialPad({ size, disabled, onPressKey }: DialPadProps) {
  const styles = useStyles();
  const { isDark } = useTheme();
  const fill = (strength: number) => `rgba(${isDark ? '255,255,255' : '0,0,0'},${strength})`;
  return ROWS.map((keys) => (
    <View key={keys.join('')} style={styles.row}>
      {keys.map((key) => (
        <Pressable
          key={key}
          {...keepFocusOnPress}
          style={({ pressed }) => [
            styles.key,
            {
              width: size,
              height: size,
              borderRadius: size / 2,
              backgroundColor: fill(pressed ? 0.2 : 0.07),
            },
          ]}
          accessibilityRole="button"
          disabled={disabled}
          onPress={() => onPressKey(key)}
          onLongPress={key === '0' ? () => onPressKey('+') : undefined}
        >
          <Text style={[styles.label, { fontSize: size * 0.42 }]} allowFontScaling={false}>
            {key}
          </Text>
        </Pressable>
      ))}
    </View>
  ));
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', justifyContent: 'center', gap: KEY_GAP },
  key: { alignItems: 'center', justifyContent: 'center' },
  label: { color: colors.text, fontWeight: '400' },
}));
