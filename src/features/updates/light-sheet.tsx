import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { pressFade } from '@/ui/press-fill';
import { Sheet, type SheetProps } from '@/ui/sheet';

/** Colours of the sheets about the app itself, which look the same in every theme. */
export const LIGHT = {
  text: '#1C1C1E',
  secondary: '#6E6E73',
  box: '#F2F2F7',
  line: '#E5E5EA',
  accent: '#2F7CF6',
  danger: '#E5484D',
};

type LightSheetProps = Pick<SheetProps, 'label' | 'onClosed' | 'canClose' | 'children'>;

export function LightSheet(props: LightSheetProps) {
  const { bottom } = useSafeAreaInsets();
  return (
    <Sheet
      {...props}
      header={<View style={styles.handle} />}
      style={[styles.sheet, { paddingBottom: Math.max(bottom, 16) }]}
    />
  );
}

interface LightButtonProps {
  label: string;
  quiet?: boolean;
  busy?: boolean;
  disabled?: boolean;
  onPress(): void;
}

export function LightButton({ label, quiet, busy, disabled, onPress }: LightButtonProps) {
  return (
    <Pressable
      style={pressFade([styles.button, quiet && styles.quiet, disabled && !busy && styles.disabled])}
      disabled={disabled || busy}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      {busy ? (
        <ActivityIndicator color="#FFFFFF" />
      ) : (
        <Text style={[styles.buttonText, quiet && styles.quietText]}>{label}</Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  sheet: { flexShrink: 0, gap: 12, padding: 16, backgroundColor: '#FFFFFF' },
  handle: { alignSelf: 'center', width: 36, height: 4, borderRadius: 2, backgroundColor: LIGHT.line },
  button: {
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: LIGHT.accent,
  },
  quiet: { backgroundColor: 'transparent' },
  disabled: { opacity: 0.5 },
  buttonText: { color: '#FFFFFF', fontSize: 16, lineHeight: 22, fontWeight: '600' },
  quietText: { color: LIGHT.accent },
});
