import { useState } from 'react';
import type { ViewProps } from 'react-native';

/** Returns the width of the view that gets `measureProps`, or 0 until it is known. */
export function useMeasuredWidth(): { width: number; measureProps: Pick<ViewProps, 'onLayout'> } {
  const [width, setWidth] = useState(0);
  return { width, measureProps: { onLayout: ({ nativeEvent }) => setWidth(nativeEvent.layout.width) } };
}
