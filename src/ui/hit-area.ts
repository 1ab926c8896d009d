import type { Insets } from 'react-native';

/** Extends the touch area of a small control this far beyond its edges. */
export function hitArea(extent: number | Insets): { hitSlop?: number | Insets } {
  return { hitSlop: extent };
}
