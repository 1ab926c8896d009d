import type { Insets } from 'react-native';

/** Lets something small be hit this far beyond its edges. */
export function hitArea(room: number | Insets): { hitSlop?: number | Insets } {
  return { hitSlop: room };
}
