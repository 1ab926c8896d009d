import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

/** How high a view is, 0 until that is known. Spread `measured` onto it. */
export function useViewHeight() {
  const [height, setHeight] = useState(0);
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setHeight((known) => (Math.abs(known - layout.height) < 0.5 ? known : layout.height));
  return { height, measured: { onLayout } };
}
