import { StyleSheet } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';

const ROUND_BUTTON_SIZE = 36;

/** Backgrounds for a light header, for a dark one, and over a page of any colour. */
const BACKGROUNDS = { light: 'rgba(0,0,0,0.1)', dark: 'rgba(0,0,0,0.4)', page: 'rgba(90,90,98,0.6)' };

export interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  background: keyof typeof BACKGROUNDS;
  onPress(): void;
}

export function RoundButton({ icon, label, background, onPress }: RoundButtonProps) {
  return (
    <IconButton
      icon={icon}
      color={background === 'light' ? '#111111' : '#FFFFFF'}
      backgroundSize={ROUND_BUTTON_SIZE}
      backgroundColor={BACKGROUNDS[background]}
      hitSlop={8}
      label={label}
      style={background === 'page' && styles.outlined}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  outlined: { borderWidth: 1, borderColor: 'rgba(255,255,255,0.25)' },
});
