import { Appearance } from 'react-native';
import { type ThemeMode, useThemeStore } from '@/store/theme-store';

/** Makes the system's keyboards, pickers and dialogs follow the chosen mode. */
function applyMode(mode: ThemeMode) {
  Appearance.setColorScheme(mode === 'system' ? 'unspecified' : mode);
}

applyMode(useThemeStore.getState().mode);
useThemeStore.subscribe((state, previous) => {
  if (state.mode !== previous.mode) applyMode(state.mode);
});
