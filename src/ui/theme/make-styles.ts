import { type ImageStyle, StyleSheet, type TextStyle, type ViewStyle } from 'react-native';
import './host-scheme'; // whoever draws with our colours wants the host to match them
import { cachePerPalette } from './palette-cache';
import type { ThemePalette } from './palettes';
import { useTheme } from './use-theme';

type NamedStyles<T> = { [P in keyof T]: ViewStyle | TextStyle | ImageStyle };

/**
 * Turns a function from palette to styles into a hook. Call it once in a module, outside components. The
 * function may depend on nothing but the palette: each result is kept and handed out again.
 */
export function makeStyles<T extends NamedStyles<T>>(
  factory: (colors: ThemePalette) => T & NamedStyles<unknown>,
): () => T {
  const stylesFor = cachePerPalette((colors) => StyleSheet.create<T>(factory(colors)) as T);
  return () => stylesFor(useTheme().colors);
}
