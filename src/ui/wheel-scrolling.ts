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
  const tell = (atRest: boolean) => (event: NativeSyntheticEvent<NativeScrollEvent>) =>
    onSettle(event.nativeEvent.contentOffset[axis], atRest, true);
  const listProps: ScrollViewProps = {
    snapToInterval: rowHeight,
    decelerationRate: 'fast',
    onScrollEndDrag: tell(false),
    onMomentumScrollEnd: tell(true),
  };
  const rowStyle: ViewStyle | undefined = undefined;
  return { listProps, rowStyle };
}

/** Goes to another place of the list without turning. */
export const scrollAtOnce = (list: FlatList<number>, offset: number) =>
  list.scrollToOffset({ offset, animated: false });
