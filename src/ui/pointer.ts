import type { PressableProps, ViewStyle } from 'react-native';

/** Returns whether a mouse is available; screens then use their mouse variants. */
export function isMouseDevice(): boolean {
  return false;
}

/** Shows a plain arrow instead of the hand over clickable elements. */
export function arrowCursor(_on: boolean): ViewStyle | undefined {
  return undefined;
}

export interface PointerPosition {
  pageX: number;
  pageY: number;
}

/** Returns the props that handle the secondary mouse button; spread them onto a pressable. */
export function rightClick(
  _handler: ((position: PointerPosition) => void) | null | undefined,
): Partial<PressableProps> {
  return {};
}

/** Returns the props that report a press as soon as it starts, even if it does not become a click. */
export function pressStartProps(handler: () => void): Partial<PressableProps> {
  return { onPressIn: handler };
}

/**
 * Closes a layer that covers part of a wide window when the user presses outside it. The press still has its
 * usual effect there.
 */
export function useDismissOnOutsidePress(_onClose: (() => void) | null) {}
