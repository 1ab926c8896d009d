import { useRef } from 'react';
import type {
  FlatList,
  NativeScrollEvent,
  NativeSyntheticEvent,
  ScrollViewProps,
  ViewStyle,
} from 'react-native';

/** `isByHand`: a finger or a wheel has moved it, not the app. */
export type SettleListener = (offset: number, atRest: boolean, isByHand: boolean) => void;

/** Makes a list stop at whole rows and tells where it did. `axis` says which way it is scrolled. */
export function useWheelScrolling(rowHeight: number, onSettle: SettleListener, axis: 'x' | 'y' = 'y') {
  /** The end of a scroll that the app has begun is told as well. */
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

/** Goes to another place of the list without turning. */
export const scrollAtOnce = (list: FlatList<number>, offset: number) =>
  list.scrollToOffset({ offset, animated: false });
