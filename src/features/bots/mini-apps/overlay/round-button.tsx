import { StyleSheet } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';

const ROUND_BUTTON_SIZE = 36;

/** Backgrounds for a light header, for a dark one, and over a page of any colour. */
const GROUNDS = { light: 'rgba(0,0,0,0.1)', dark: 'rgba(0,0,0,0.4)', page: 'rgba(90,90,98,0.6)' };

export interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  ground: keyof typeof GROUNDS;
  onPress(): void;
}

export function RoundButton({ icon, label, ground, onPress }: RoundButtonProps) {
  return (
    <IconButton
      icon={icon}
      color={ground === 'light' ? '#111111' : '#FFFFFF'}
      backgroundSize={ROUND_BUTTON_SIZE}
      backgroundColor={GROUNDS[ground]}
      hitSlop={8}
      label={label}
      style={ground === 'page' && styles.outlined}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  outlined: { borderWidth: 1, borderColor: 'rgba(255,255,255,0.25)' },
});
