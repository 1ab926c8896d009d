import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import { usePanGesture, usePinchGesture, useSimultaneousGestures } from 'react-native-gesture-handler';
import { useAnimatedStyle, useSharedValue } from 'react-native-reanimated';
import { useWheelGestures } from '@/ui/wheel-gestures';
import { type CropStage, type CropTransform, clampCropTransform } from './crop-geometry';

const MIDDLE: CropTransform = { zoom: 1, x: 0, y: 0 };

/** Moves and zooms the image by touch, mouse and wheel without re-rendering the dialog. */
export function useCropGestures(layer: RefObject<ComponentRef<typeof View> | null>, stage: CropStage) {
  const place = useSharedValue(MIDDLE);
  const start = useSharedValue(MIDDLE);
  const change = (changes: Partial<CropTransform>) => {
    'worklet';
    place.set(clampCropTransform({ ...place.get(), ...changes }, stage));
  };

  const pan = usePanGesture({
    onActivate: () => {
      'worklet';
      start.set(place.get());
    },
    onUpdate: ({ translationX, translationY }) => {
      'worklet';
      change({ x: start.get().x + translationX, y: start.get().y + translationY });
    },
  });
  const startZoom = useSharedValue(1);
  const pinch = usePinchGesture({
    onActivate: () => {
      'worklet';
      startZoom.set(place.get().zoom);
    },
    onUpdate: ({ scale }) => {
      'worklet';
      change({ zoom: startZoom.get() * scale });
    },
  });
  useWheelGestures(layer, {
    isZoomed: () => true,
    zoom: (factor) => change({ zoom: place.get().zoom * factor }),
    move: (dx, dy) => change({ x: place.get().x + dx, y: place.get().y + dy }),
  });

  const style = useAnimatedStyle(() => {
    const { zoom, x, y } = place.get();
    return { transform: [{ translateX: x }, { translateY: y }, { scale: zoom }] };
  });
  return {
    gesture: useSimultaneousGestures(pan, pinch),
    style,
    current: () => clampCropTransform(place.get(), stage), // the window may have been resized since
    zoomBy: (step: number) => change({ zoom: place.get().zoom + step }),
  };
}
