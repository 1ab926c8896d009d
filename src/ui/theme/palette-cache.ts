import type { ThemePalette } from './palettes';

/** Caches the result of `create` for each palette. */
export function cachePerPalette<T extends object>(
  create: (colors: ThemePalette) => T,
): (colors: ThemePalette) => T {
  const cache = new WeakMap<ThemePalette, T>();
  return (colors) => {
    const cached = cache.get(colors);
    if (cached) return cached;
    const value = create(colors);
    cache.set(colors, value);
    return value;
  };
}
