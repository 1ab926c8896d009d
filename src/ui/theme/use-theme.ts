import { useSyncExternalStore } from 'react';
import { type ThemeScheme, useThemeStore } from '@/store/theme-store';
import { combineCleanups, createListeners } from '@/tools/listeners';
import { COLOR_THEMES, colorThemeById, type ThemePalette } from './palettes';
import { getSystemScheme, onSystemSchemeChanged } from './system-scheme';

export interface ActiveTheme {
  colors: ThemePalette;
  isDark: boolean;
  scheme: ThemeScheme;
}

// One object per palette, so that a comparison by identity sees no change where there is none.
const activeThemes = new Map<ThemePalette, ActiveTheme>();
for (const { palettes } of COLOR_THEMES) {
  for (const scheme of ['light', 'dark'] as const) {
    activeThemes.set(palettes[scheme], { colors: palettes[scheme], isDark: scheme === 'dark', scheme });
  }
}

const schemeChanges = createListeners();
// One listener for all components: a browser searches its whole list for each one added or removed.
onSystemSchemeChanged(schemeChanges.emit);

const subscribe = (listener: () => void) =>
  combineCleanups(schemeChanges.on(listener), useThemeStore.subscribe(listener));

const getActiveTheme = () => activeThemes.get(getPalette())!;

/** Returns the current theme. The component re-renders once when it changes. */
export function useTheme(): ActiveTheme {
  return useSyncExternalStore(subscribe, getActiveTheme);
}

export function useThemeScheme(): ThemeScheme {
  return useSyncExternalStore(subscribe, getScheme);
}

/** Returns the palette of any scheme, without following changes. */
export function paletteFor(
  scheme: ThemeScheme,
  colorTheme: unknown = useThemeStore.getState().colorTheme,
): ThemePalette {
  return colorThemeById(colorTheme).palettes[scheme];
}

/** Returns the current scheme, for code outside components. */
export function getScheme(): ThemeScheme {
  const { mode } = useThemeStore.getState();
  return mode === 'system' ? getSystemScheme() : mode;
}

export function getPalette(): ThemePalette {
  return paletteFor(getScheme());
}
