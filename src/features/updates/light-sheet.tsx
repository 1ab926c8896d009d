import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { KeyboardAvoidingView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ModalWindow } from '@/ui/modal-window';
import { pressFade } from '@/ui/press-fill';

/** The sheets that speak for the app as a whole look the same in every theme. */
export const LIGHT = {
  text: '#1C1C1E',
  secondary: '#6E6E73',
  box: '#F2F2F7',
  line: '#E5E5EA',
  accent: '#2F7CF6',
  danger: '#E5484D',
};

interface LightSheetProps {
  onBack(): void;
  onPressOutside(): void;
  children: ReactNode;
}

export function LightSheet({ onBack, onPressOutside, children }: LightSheetProps) {
  const { bottom } = useSafeAreaInsets();
  return (
    <ModalWindow animationType="slide" onRequestClose={onBack}>
      {/* A phone draws its keyboard over a modal window and shrinks nothing. */}
      <KeyboardAvoidingView behavior="padding" style={styles.window}>
        <Pressable style={styles.outside} accessible={false} tabIndex={-1} onPress={onPressOutside} />
        <View style={[styles.sheet, { paddingBottom: Math.max(bottom, 16) }]} accessibilityViewIsModal>
          <View style={styles.handle} />
          {children}
        </View>
      </KeyboardAvoidingView>
    </ModalWindow>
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
  window: { flex: 1 },
  outside: { flex: 1, backgroundColor: 'rgba(0,0,0,0.45)' },
  sheet: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: 520,
    gap: 12,
    padding: 16,
    marginTop: -20,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: '#FFFFFF',
  },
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
