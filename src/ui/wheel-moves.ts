import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import type { SwipeMoves } from './trackpad-swipe';

/** What a mouse's wheel and a trackpad do to a picture. Places are those of the window. */
export interface WheelMoves extends SwipeMoves {
  /** Whether two fingers that set out like this move the picture. Otherwise they leaf, where there are pages. */
  isZoomed(dx: number, dy: number): boolean;
  zoom(factor: number, x: number, y: number): void;
  move(dx: number, dy: number): void;
}

/** Phones have no wheel. */
export function useWheelMoves(_layer: RefObject<ComponentRef<typeof View> | null>, _moves: WheelMoves) {}
