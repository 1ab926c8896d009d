import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import type { SwipeHandlers } from './trackpad-swipe';

/** Phones have no trackpad. */
export function useTrackpadPaging(
  _layer: RefObject<ComponentRef<typeof View> | null>,
  _handlers: SwipeHandlers,
) {}
