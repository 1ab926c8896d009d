import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

/** Returns the height of a view, or `initialHeight` until it is known. Spread `measureProps` onto the view. */
export function useViewHeight(initialHeight = 0) {
  const [height, setHeight] = useState(initialHeight);
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setHeight((current) => (Math.abs(current - layout.height) < 0.5 ? current : layout.height));
  return { height, measureProps: { onLayout } };
}
