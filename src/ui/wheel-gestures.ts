import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import type { SwipeHandlers } from './trackpad-swipe';

/** What a mouse wheel and a trackpad do to an image. Coordinates are relative to the window. */
export interface WheelGestureHandlers extends SwipeHandlers {
  /** Whether two fingers moving in this direction move the image. Otherwise they turn the page, if any. */
  canMove(dx: number, dy: number): boolean;
  zoom(factor: number, x: number, y: number): void;
  move(dx: number, dy: number): void;
}

/** Phones have no wheel. */
export function useWheelGestures(
  _layer: RefObject<ComponentRef<typeof View> | null>,
  _handlers: WheelGestureHandlers,
) {}
