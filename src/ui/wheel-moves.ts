import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** What a mouse's wheel and a trackpad do to a picture. Places are those of the window. */
export interface WheelMoves {
  isZoomed(): boolean;
  zoom(factor: number, x: number, y: number): void;
  move(dx: number, dy: number): void;
  /** Sideways over a picture that is not zoomed: followed while it goes on, and turned once far enough. */
  swipeTo?(offset: number): void;
  turnPage?(step: 1 | -1): void;
  springBack?(): void;
}

/** Phones have no wheel. */
export function useWheelMoves(_layer: RefObject<ComponentRef<typeof View> | null>, _moves: WheelMoves) {}
