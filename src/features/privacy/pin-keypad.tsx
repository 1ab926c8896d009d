import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useEffect, useRef } from 'react';
import { Animated, Pressable, Text, useWindowDimensions, View } from 'react-native';
import { hitArea } from '@/ui/hit-area';
import { Ionicons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useTypedDigits } from '@/ui/typed-digits';

const KEY_SIZE = 72;
const MIN_KEY_SIZE = 44;
const ROW_GAP = 14;
/** Height needed by everything above and below the keys. */
const OTHER_CONTENT_HEIGHT = 320;
/** Height needed by the margins, which are all that remains if the other content is beside the keys. */
const MARGINS_HEIGHT = 48;
const ROWS = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
];

/**
 * Returns how a PIN screen fits into the window. In a short one, the keys are beside everything else. They
 * shrink until all of them fit. If even the smallest ones do not, as in a browser zoomed in on a phone, the
 * layout is tight.
 */
export function usePinLayout() {
  const { width, height } = useWindowDimensions();
  const isShortWindow = height < 600 && width > height;
  const availableHeight = height - (isShortWindow ? MARGINS_HEIGHT : OTHER_CONTENT_HEIGHT);
  const rowCount = ROWS.length + 1; // the last row has the zero
  const fittingSize = Math.floor((availableHeight + ROW_GAP) / rowCount) - ROW_GAP;
  const keySize = Math.max(MIN_KEY_SIZE, Math.min(KEY_SIZE, fittingSize));
  return { isShortWindow, isTight: fittingSize < MIN_KEY_SIZE, keySize };
}

interface KeypadProps {
  onPressDigit(digit: string): void;
  /** Disables the digits; the keys beside the zero stay active. */
  disabled?: boolean;
  leftSlot?: ReactNode;
  rightSlot?: ReactNode;
}

export function NumericKeypad({ onPressDigit, disabled, leftSlot, rightSlot }: KeypadProps) {
  const styles = useStyles();
  const { isTight, keySize } = usePinLayout();
  useTypedDigits((digit) => {
    if (!disabled) onPressDigit(digit);
  });
  const cellStyle = { width: keySize, height: keySize };
  const renderDigit = (digit: string) => (
    <View key={digit} style={cellStyle}>
      <DigitButton digit={digit} onPress={onPressDigit} disabled={disabled} />
    </View>
  );
  return (
    <View style={[styles.pad, isTight && styles.tight]}>
      {ROWS.map((row) => (
        <View key={row[0]} style={[styles.row, isTight && styles.tight]}>
          {row.map(renderDigit)}
        </View>
      ))}
      <View style={[styles.row, isTight && styles.tight]}>
        <View style={cellStyle}>{leftSlot}</View>
        {renderDigit('0')}
        <View style={cellStyle}>{rightSlot}</View>
      </View>
    </View>
  );
}

function DigitButton({
  digit,
  onPress,
  disabled,
}: {
  digit: string;
  onPress(digit: string): void;
  disabled?: boolean;
}) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={digit}
      disabled={disabled}
      {...hitArea(6)}
      style={({ pressed }) => [styles.key, pressed && styles.keyPressed]}
      onPress={() => onPress(digit)}
    >
      <Text style={styles.digit}>{digit}</Text>
    </Pressable>
  );
}

export function BiometricKeySlot({ onPress }: { onPress(): void }) {
  const { colors } = useTheme();
  return (
    <SlotKey label="Разблокировать отпечатком" onPress={onPress}>
      <Ionicons name="finger-print" size={30} color={colors.accent} />
    </SlotKey>
  );
}

export function LogoutKeySlot({ onPress }: { onPress(): void }) {
  const { colors } = useTheme();
  return (
    <SlotKey label="Выйти из аккаунта" onPress={onPress}>
      <Feather name="log-out" size={24} color={colors.textSecondary} />
    </SlotKey>
  );
}

function SlotKey({ label, onPress, children }: { label: string; onPress(): void; children: ReactNode }) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      {...hitArea(6)}
      style={({ pressed }) => [styles.key, styles.slotKey, pressed && styles.keyPressed]}
      onPress={onPress}
    >
      {children}
    </Pressable>
  );
}

const SHAKE = [-10, 10, -8, 8, 0];
const SHAKE_STEP_MS = 45;

export function PinDots({ length, filled, shake }: { length: number; filled: number; shake: boolean }) {
  const styles = useStyles();
  const offset = useRef(new Animated.Value(0)).current;
  useEffect(() => {
    if (!shake) return;
    const steps = SHAKE.map((toValue) =>
      Animated.timing(offset, { toValue, duration: SHAKE_STEP_MS, useNativeDriver: true }),
    );
    Animated.sequence(steps).start();
  }, [shake, offset]);

  return (
    <Animated.View
      style={[styles.dots, { transform: [{ translateX: offset }] }]}
      role="img"
      aria-label={`Введено цифр: ${filled} из ${length}`}
    >
      {Array.from({ length }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a dot is identified by its position
        <View key={index} style={[styles.dot, index < filled && styles.dotFilled]} />
      ))}
    </Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  pad: { gap: ROW_GAP },
  row: { flexDirection: 'row', justifyContent: 'center', gap: 22 },
  tight: { gap: 4 },
  key: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KEY_SIZE / 2,
    borderWidth: 1,
    borderColor: colors.border,
  },
  slotKey: { borderColor: 'transparent' },
  keyPressed: { backgroundColor: colors.surfaceElevated },
  digit: { color: colors.text, fontSize: 28, fontWeight: '500' },
  dots: { flexDirection: 'row', justifyContent: 'center', gap: 18 },
  dot: { width: 14, height: 14, borderRadius: 7, borderWidth: 1.5, borderColor: colors.textSecondary },
  dotFilled: { borderColor: colors.accent, backgroundColor: colors.accent },
}));
