import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** What a mouse's wheel and a trackpad do to a picture. Places are those of the window. */
export interface WheelMoves {
  /** Whether two fingers that set out like this move the picture. Otherwise they leaf, where there are pages. */
  isZoomed(dx: number, dy: number): boolean;
  zoom(factor: number, x: number, y: number): void;
  move(dx: number, dy: number): void;
  /** Followed while the fingers go on, and turned once they are far enough. */
  swipeTo?(offset: number): void;
  turnPage?(step: 1 | -1): void;
  springBack?(): void;
}

/** Phones have no wheel. */
export function useWheelMoves(_layer: RefObject<ComponentRef<typeof View> | null>, _moves: WheelMoves) {}
