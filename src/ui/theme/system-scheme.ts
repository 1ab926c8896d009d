import { Appearance } from 'react-native';
import type { ThemeScheme } from '@/store/theme-store';

/** What the host is set to. */
export const getSystemScheme = (): ThemeScheme =>
  Appearance.getColorScheme() === 'light' ? 'light' : 'dark';

export function onSystemSchemeChanged(changed: () => void) {
  Appearance.addChangeListener(changed);
}
