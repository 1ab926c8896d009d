import { useEffect, useRef } from 'react';
import type { FlatList, ScrollViewProps, ViewStyle } from 'react-native';
import type { SnapListener } from './snap-scrolling';
import { useStableCallback } from './use-stable-callback';

/** A wheel that has not moved for this long has stopped: not every browser reports that. */
const REST_MS = 120;

export function useSnapScrolling(_rowHeight: number, onSettle: SnapListener, axis: 'x' | 'y' = 'y') {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isUserScroll = useRef(false);
  const settle = useStableCallback(onSettle);
  useEffect(() => () => clearTimeout(timer.current), []);

  const markUserScroll = () => {
    isUserScroll.current = true;
  };

  const listProps: ScrollViewProps & { onWheel(): void } = {
    style: { scrollSnapType: `${axis} mandatory`, overscrollBehavior: 'contain' } as ViewStyle,
    scrollEventThrottle: 16,
    onScroll: ({ nativeEvent }) => {
      const offset = nativeEvent.contentOffset[axis];
      clearTimeout(timer.current);
      timer.current = setTimeout(() => {
        settle(offset, true, isUserScroll.current);
        isUserScroll.current = false;
      }, REST_MS);
    },
    onTouchMove: markUserScroll,
    onWheel: markUserScroll,
  };
  return { listProps, rowStyle: { scrollSnapAlign: 'center' } as ViewStyle | undefined };
}

/**
 * Jumps to another position in the list, without animation. A browser only snaps to rendered rows, and there
 * are none at the new position yet: the nearest rendered ones would pull the wheel back.
 */
export function scrollWithoutAnimation(list: FlatList<number>, offset: number) {
  const element = list.getScrollableNode() as HTMLElement;
  element.style.scrollSnapType = 'none';
  list.scrollToOffset({ offset, animated: false });
  let timer: ReturnType<typeof setTimeout> | undefined;
  const resumeSnappingAtRest = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      element.removeEventListener('scroll', resumeSnappingAtRest);
      element.style.scrollSnapType = 'y mandatory';
    }, REST_MS);
  };
  element.addEventListener('scroll', resumeSnappingAtRest);
  resumeSnappingAtRest();
}
