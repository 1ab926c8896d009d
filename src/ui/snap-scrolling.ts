import { useRef } from 'react';
import type {
  FlatList,
  NativeScrollEvent,
  NativeSyntheticEvent,
  ScrollViewProps,
  ViewStyle,
} from 'react-native';

/** `isUserScroll`: moved by touch or a mouse wheel, not by the app. */
export type SnapListener = (offset: number, isAtRest: boolean, isUserScroll: boolean) => void;

/** Makes a list stop at whole rows, and reports its offset then. `axis` is its scroll direction. */
export function useSnapScrolling(rowHeight: number, onSettle: SnapListener, axis: 'x' | 'y' = 'y') {
  /** The end of a scroll started by the app is reported as well. */
  const isUserScroll = useRef(false);
  const report = (event: NativeSyntheticEvent<NativeScrollEvent>, isAtRest: boolean) =>
    onSettle(event.nativeEvent.contentOffset[axis], isAtRest, isUserScroll.current);
  const listProps: ScrollViewProps = {
    snapToInterval: rowHeight,
    decelerationRate: 'fast',
    onScrollBeginDrag() {
      isUserScroll.current = true;
    },
    onScrollEndDrag: (event) => report(event, /* isAtRest */ false),
    onMomentumScrollEnd(event) {
      report(event, /* isAtRest */ true);
      isUserScroll.current = false;
    },
  };
  const rowStyle: ViewStyle | undefined = undefined;
  return { listProps, rowStyle };
}

/** Jumps to another position in the list, without animation. */
export const scrollWithoutAnimation = (list: FlatList<number>, offset: number) =>
  list.scrollToOffset({ offset, animated: false });
