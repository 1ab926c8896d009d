import Feather from '@expo/vector-icons/Feather';
import { Platform, Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { pressFade } from '@/ui/press-fill';

/**
 * Highest number of buttons side by side. They all fit, even in a zoomed-in browser on a phone. Browsers have
 * no audio output button.
 */
const MAX_BUTTONS = Platform.OS === 'web' ? 3 : 4;
const TOTAL_MARGIN = 56;
const GAP = 4;

interface CallButtonProps {
  icon: GlyphName;
  label: string;
  onPress(): void;
  /** Colour of the disc. */
  tint?: string;
  disabled?: boolean;
  /** Smaller, with the label only for screen readers. */
  compact?: boolean;
}

export function CallButton(props: CallButtonProps) {
  const { icon, label, onPress, tint = 'rgba(255,255,255,0.18)', disabled, compact } = props;
  const { width } = useWindowDimensions();
  const size = Math.min(compact ? 52 : 62, Math.floor((width - TOTAL_MARGIN) / MAX_BUTTONS) - GAP);
  const discShape = { width: size, height: size, borderRadius: size / 2 };
  return (
    <Pressable
      style={pressFade([styles.button, { minWidth: size }, disabled && styles.disabled])}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
    >
      <View style={[styles.disc, discShape, { backgroundColor: tint }]}>
        <Feather name={icon} size={compact ? 22 : 24} color="#FFFFFF" />
      </View>
      {compact ? null : (
        <Text style={styles.label} numberOfLines={1}>
          {label}
        </Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { flexShrink: 1, alignItems: 'center', gap: 6, maxWidth: 92 },
  disabled: { opacity: 0.4 },
  disc: { alignItems: 'center', justifyContent: 'center' },
  label: { maxWidth: '100%', color: '#FFFFFF', fontSize: 12, lineHeight: 16, textAlign: 'center' },
});
