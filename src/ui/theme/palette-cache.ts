import type { ThemePalette } from './palettes';

/** Caches the result of `make` for each palette. */
export function cachePerPalette<T extends object>(
  make: (colors: ThemePalette) => T,
): (colors: ThemePalette) => T {
  const made = new WeakMap<ThemePalette, T>();
  return (colors) => {
    const known = made.get(colors);
    if (known) return known;
    const fresh = make(colors);
    made.set(colors, fresh);
    return fresh;
  };
}
