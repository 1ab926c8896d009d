import { useRef } from 'react';
import type {
  FlatList,
  NativeScrollEvent,
  NativeSyntheticEvent,
  ScrollViewProps,
  ViewStyle,
} from 'react-native';

/** `isByHand`: moved by touch or a mouse wheel, not by the app. */
export type SnapListener = (offset: number, atRest: boolean, isByHand: boolean) => void;

/** Makes a list stop at whole rows, and reports where it did. `axis` is its scroll direction. */
export function useSnapScrolling(rowHeight: number, onSettle: SnapListener, axis: 'x' | 'y' = 'y') {
  /** The end of a scroll started by the app is reported as well. */
  const isByHand = useRef(false);
  const tell = (event: NativeSyntheticEvent<NativeScrollEvent>, atRest: boolean) =>
    onSettle(event.nativeEvent.contentOffset[axis], atRest, isByHand.current);
  const listProps: ScrollViewProps = {
    snapToInterval: rowHeight,
    decelerationRate: 'fast',
    onScrollBeginDrag() {
      isByHand.current = true;
    },
    onScrollEndDrag: (event) => tell(event, false),
    onMomentumScrollEnd(event) {
      tell(event, true);
      isByHand.current = false;
    },
  };
  const rowStyle: ViewStyle | undefined = undefined;
  return { listProps, rowStyle };
}

/** Jumps to another position in the list, without animation. */
export const scrollWithoutAnimation = (list: FlatList<number>, offset: number) =>
  list.scrollToOffset({ offset, animated: false });
