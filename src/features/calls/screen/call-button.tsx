import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { pressFade } from '@/ui/press-fill';

interface CallButtonProps {
  icon: GlyphName;
  label: string;
  onPress(): void;
  /** Fill of the disc. */
  tint?: string;
  disabled?: boolean;
  /** Smaller, and the label is only read aloud. */
  compact?: boolean;
}

export function CallButton(props: CallButtonProps) {
  const { icon, label, onPress, tint = 'rgba(255,255,255,0.18)', disabled, compact } = props;
  return (
    <Pressable
      style={pressFade([styles.button, disabled && styles.disabled])}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
    >
      <View style={[styles.disc, compact && styles.compact, { backgroundColor: tint }]}>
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
  button: { flexShrink: 1, alignItems: 'center', gap: 6, minWidth: 0 },
  disabled: { opacity: 0.4 },
  disc: { width: 62, height: 62, alignItems: 'center', justifyContent: 'center', borderRadius: 31 },
  compact: { width: 52, height: 52, borderRadius: 26 },
  label: { maxWidth: 92, color: '#FFFFFF', fontSize: 12, lineHeight: 16, textAlign: 'center' },
});
