import { useState } from 'react';
import { type LayoutChangeEvent, useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import type { AvailableArea } from './sheet-geometry';
import { useKeyboardHeight } from './use-keyboard-height';

/** Returns the space available to a mini app. `measure` is the `onLayout` handler for the layer around it. */
export function useAvailableSpace(isHidden: boolean) {
  const insets = useSafeAreaInsets();
  const { width, height } = useWindowDimensions();
  const [layerHeight, setLayerHeight] = useState(0);
  const keyboard = useKeyboardHeight(!isHidden);
  // On phones, the window height excludes the system bars.
  const fullHeight = Math.max(height, layerHeight);
  const area: AvailableArea = {
    width,
    height: fullHeight,
    insets,
    keyboard,
    isSeparateWindow: isMiniAppWindow(),
  };
  const measure = ({ nativeEvent }: LayoutChangeEvent) =>
    setLayerHeight(Math.round(nativeEvent.layout.height));
  return { area, measure };
}
