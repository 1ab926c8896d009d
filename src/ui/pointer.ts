import type { PressableProps, ViewStyle } from 'react-native';

/** Whether a mouse is at hand; screens then take their mouse variants. */
export function isMouseDevice(): boolean {
  return false;
}

/** A plain arrow instead of the hand over things that can be pressed. */
export function arrowCursor(_on: boolean): ViewStyle | undefined {
  return undefined;
}

export interface PointerPlace {
  pageX: number;
  pageY: number;
}

/** The properties that bind the secondary mouse button; spread them onto a pressable. */
export function rightClick(
  _handler: ((place: PointerPlace) => void) | null | undefined,
): Partial<PressableProps> {
  return {};
}

/** The properties that tell of a press as soon as it begins; whether it will count is not known yet. */
export function pressBegins(handler: () => void): Partial<PressableProps> {
  return { onPressIn: handler };
}

/** For a layer that covers a part of a wide window: hears a press in the other part, which acts there as well. */
export function useDismissOnOutsidePress(_onClose: (() => void) | null) {}
