import { useEffect, useRef } from 'react';
import type { ScrollViewProps, ViewStyle } from 'react-native';
import type { SettleListener } from './wheel-scrolling';

/** A wheel that has not moved for this long has stopped: browsers do not tell it of their own accord everywhere. */
const REST_MS = 120;

export function useWheelScrolling(_rowHeight: number, onSettle: SettleListener, axis: 'x' | 'y' = 'y') {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useRef(onSettle);
  useEffect(() => {
    latest.current = onSettle;
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  const listProps: ScrollViewProps = {
    style: { scrollSnapType: `${axis} mandatory`, overscrollBehavior: 'contain' } as ViewStyle,
    scrollEventThrottle: 16,
    onScroll: ({ nativeEvent }) => {
      const offset = nativeEvent.contentOffset[axis];
      clearTimeout(timer.current);
      timer.current = setTimeout(() => latest.current(offset, true), REST_MS);
    },
  };
  return { listProps, rowStyle: { scrollSnapAlign: 'center' } as ViewStyle | undefined };
}
