import type { StyleProp, ViewStyle } from 'react-native';

/** What a pressable tells about itself; only pointers hover. */
interface PressState {
  pressed: boolean;
  hovered?: boolean;
}

/** What fills a card, a menu or a list would have its ring cut off outside. */
const RING_INSIDE = { outlineOffset: -2 };

/** The style of a pressable that takes a fill under a finger or a pointer. */
export function pressFill(style: StyleProp<ViewStyle>, fill: string) {
  return (state: PressState): StyleProp<ViewStyle> => [
    RING_INSIDE,
    style,
    state.pressed || state.hovered ? { backgroundColor: fill } : null,
  ];
}

/** The same for icons and labels without a fill of their own. */
export function pressFade(style: StyleProp<ViewStyle>) {
  return (state: PressState): StyleProp<ViewStyle> => [
    style,
    state.pressed ? { opacity: 0.5 } : state.hovered ? { opacity: 0.75 } : null,
  ];
}
