import { Appearance, useColorScheme } from 'react-native';
import { type ThemeMode, type ThemeScheme, useThemeStore } from '@/store/theme-store';
import { COLOR_THEMES, colorThemeById, type ThemePalette } from './palettes';

export interface ActiveTheme {
  colors: ThemePalette;
  isDark: boolean;
  scheme: ThemeScheme;
}

// One object a palette, so that whoever compares by identity sees no change where there is none.
const activeThemes = new Map<ThemePalette, ActiveTheme>();
for (const { palettes } of COLOR_THEMES) {
  for (const scheme of ['light', 'dark'] as const) {
    activeThemes.set(palettes[scheme], { colors: palettes[scheme], isDark: scheme === 'dark', scheme });
  }
}

function schemeInForce(mode: ThemeMode, deviceScheme: unknown): ThemeScheme {
  if (mode !== 'system') return mode;
  return deviceScheme === 'light' ? 'light' : 'dark';
}

/** The palette in force; the caller is drawn again when it changes. */
export function useTheme(): ActiveTheme {
  const colorTheme = useThemeStore((state) => state.colorTheme);
  return activeThemes.get(paletteFor(useThemeScheme(), colorTheme))!;
}

export function useThemeScheme(): ThemeScheme {
  const mode = useThemeStore((state) => state.mode);
  return schemeInForce(mode, useColorScheme());
}

/** Any scheme's palette, without following changes. */
export function paletteFor(
  scheme: ThemeScheme,
  colorTheme: unknown = useThemeStore.getState().colorTheme,
): ThemePalette {
  return colorThemeById(colorTheme).palettes[scheme];
}

/** The scheme and the palette in force at this moment, for code outside screens. */
export function getScheme(): ThemeScheme {
  return schemeInForce(useThemeStore.getState().mode, Appearance.getColorScheme());
}

export function getPalette(): ThemePalette {
  return paletteFor(getScheme());
}
