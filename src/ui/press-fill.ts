import type { StyleProp, ViewStyle } from 'react-native';

/** The state that a pressable passes to its style; only pointers hover. */
interface PressState {
  pressed: boolean;
  hovered?: boolean;
}

/** Draws the focus ring inside, as it would be cut off around something that fills a card, menu or list. */
const RING_INSIDE = { outlineOffset: -2 };

/** Returns the style of a pressable with a background while it is pressed or hovered. */
export function pressFill(style: StyleProp<ViewStyle>, fill: string) {
  return (state: PressState): StyleProp<ViewStyle> => [
    RING_INSIDE,
    style,
    state.pressed || state.hovered ? { backgroundColor: fill } : null,
  ];
}

/** Like `pressFill`, for icons and labels without their own background. */
export function pressFade(style: StyleProp<ViewStyle>) {
  return (state: PressState): StyleProp<ViewStyle> => [
    style,
    state.pressed ? { opacity: 0.5 } : state.hovered ? { opacity: 0.75 } : null,
  ];
}
