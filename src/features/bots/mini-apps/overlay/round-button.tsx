import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';

const ROUND_BUTTON_SIZE = 36;

/** On a light header, on a dark one, or over the page itself, whatever its colours are. */
type Ground = 'light' | 'dark' | 'page';

export interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  ground: Ground;
  onPress(): void;
}

export function RoundButton({ icon, label, ground, onPress }: RoundButtonProps) {
  return (
    <Pressable
      style={pressFade([styles.button, styles[ground]])}
      {...hitArea(8)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      <Feather name={icon} size={20} color={ground === 'light' ? '#111111' : '#FFFFFF'} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    width: ROUND_BUTTON_SIZE,
    height: ROUND_BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: ROUND_BUTTON_SIZE / 2,
  },
  light: { backgroundColor: 'rgba(0,0,0,0.1)' },
  dark: { backgroundColor: 'rgba(0,0,0,0.4)' },
  page: { borderWidth: 1, borderColor: 'rgba(255,255,255,0.25)', backgroundColor: 'rgba(90,90,98,0.6)' },
});
