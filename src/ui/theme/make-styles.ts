import { type ImageStyle, StyleSheet, type TextStyle, type ViewStyle } from 'react-native';
import './platform-theme'; // anything that uses our colours needs the platform to match them
import { cachePerPalette } from './palette-cache';
import type { ThemePalette } from './palettes';
import { useTheme } from './use-theme';

type NamedStyles<T> = { [P in keyof T]: ViewStyle | TextStyle | ImageStyle };

/**
 * Turns a function from palette to styles into a hook. Call it once in a module, outside components. The
 * function must depend only on the palette, as its results are cached.
 */
export function makeStyles<T extends NamedStyles<T>>(
  factory: (colors: ThemePalette) => T & NamedStyles<unknown>,
): () => T {
  const stylesFor = cachePerPalette((colors) => StyleSheet.create<T>(factory(colors)) as T);
  return () => stylesFor(useTheme().colors);
}
