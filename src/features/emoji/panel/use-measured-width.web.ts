import { type ComponentRef, useCallback, useState } from 'react';
import type { View, ViewProps } from 'react-native';

/** In a browser, the width is known before the view's first frame. */
export function useMeasuredWidth() {
  const [width, setWidth] = useState(0);
  const ref = useCallback((view: ComponentRef<typeof View> | null) => {
    if (view) setWidth((view as unknown as HTMLElement).offsetWidth);
  }, []);
  const onLayout: ViewProps['onLayout'] = ({ nativeEvent }) => setWidth(nativeEvent.layout.width);
  return { width, measureProps: { ref, onLayout } };
}
