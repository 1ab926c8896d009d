import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import type { SwipeMoves } from './trackpad-swipe';

/** Phones have no trackpad. */
export function useWheelPages(_layer: RefObject<ComponentRef<typeof View> | null>, _moves: SwipeMoves) {}
