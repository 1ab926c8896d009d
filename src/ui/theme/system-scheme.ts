import { Appearance } from 'react-native';
import type { ThemeScheme } from '@/store/theme-store';

export const getSystemScheme = (): ThemeScheme =>
  Appearance.getColorScheme() === 'light' ? 'light' : 'dark';

export function onSystemSchemeChanged(listener: () => void) {
  Appearance.addChangeListener(listener);
}
