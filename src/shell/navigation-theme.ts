import { DarkTheme, DefaultTheme, type Theme } from 'expo-router';
import type { ThemePalette } from '@/ui/theme/palettes';

/** Applies our colours to the headers and backgrounds that the router renders itself. */
export function navigationTheme(colors: ThemePalette, isDark: boolean): Theme {
  const base = isDark ? DarkTheme : DefaultTheme;
  return {
    ...base,
    colors: {
      ...base.colors,
      primary: colors.accent,
      background: colors.background,
      card: colors.surface,
      text: colors.text,
      border: colors.border,
      notification: colors.danger,
    },
  };
}
