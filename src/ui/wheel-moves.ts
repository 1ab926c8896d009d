import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import type { SwipeMoves } from './trackpad-swipe';

/** What a mouse wheel and a trackpad do to an image. Coordinates are relative to the window. */
export interface WheelMoves extends SwipeMoves {
  /** Whether two fingers moving in this direction move the image. Otherwise they turn the page, if any. */
  isZoomed(dx: number, dy: number): boolean;
  zoom(factor: number, x: number, y: number): void;
  move(dx: number, dy: number): void;
}

/** Phones have no wheel. */
export function useWheelMoves(_layer: RefObject<ComponentRef<typeof View> | null>, _moves: WheelMoves) {}
