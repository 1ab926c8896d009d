import { type ComponentRef, useRef } from 'react';
import type { View } from 'react-native';

/** Window coordinates. */
export interface Point {
  x: number;
  y: number;
}

export interface Box extends Point {
  width: number;
  height: number;
}

/** Measures the view with this `ref` in the window, on demand. */
export function useMeasureInWindow() {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const measure = (onMeasured: (box: Box) => void) =>
    ref.current?.measureInWindow((x, y, width, height) => onMeasured({ x, y, width, height }));
  return { ref, measure };
}
