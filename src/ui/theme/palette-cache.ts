import type { ThemePalette } from './palettes';

/** Makes something once for each palette it meets. */
export function cachePerPalette<T>(make: (colors: ThemePalette) => T): (colors: ThemePalette) => T {
  const made = new WeakMap<ThemePalette, { value: T }>();
  return (colors) => {
    let entry = made.get(colors);
    if (!entry) {
      entry = { value: make(colors) };
      made.set(colors, entry);
    }
    return entry.value;
  };
}
