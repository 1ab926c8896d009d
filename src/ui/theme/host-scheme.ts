import { Appearance } from 'react-native';
import { type ThemeMode, useThemeStore } from '@/store/theme-store';

/** Makes the system's keyboards, pickers and dialogs follow the chosen mode. */
function hand(mode: ThemeMode) {
  Appearance.setColorScheme(mode === 'system' ? 'unspecified' : mode);
}

hand(useThemeStore.getState().mode);
useThemeStore.subscribe((state, before) => {
  if (state.mode !== before.mode) hand(state.mode);
});
