import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import { usePanGesture, usePinchGesture, useSimultaneousGestures } from 'react-native-gesture-handler';
import { useAnimatedStyle, useSharedValue } from 'react-native-reanimated';
import { useWheelMoves } from '@/ui/wheel-moves';
import { type CropPlace, type CropStage, placeWithin } from './crop-maths';

const MIDDLE: CropPlace = { zoom: 1, x: 0, y: 0 };

/** Moves and zooms the image by touch, mouse and wheel without re-rendering the dialog. */
export function useCropPlace(layer: RefObject<ComponentRef<typeof View> | null>, stage: CropStage) {
  const place = useSharedValue(MIDDLE);
  const start = useSharedValue(MIDDLE);
  const change = (changes: Partial<CropPlace>) => {
    'worklet';
    place.set(placeWithin({ ...place.get(), ...changes }, stage));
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
  useWheelMoves(layer, {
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
    current: () => placeWithin(place.get(), stage), // the window may have been resized since
    zoomBy: (step: number) => change({ zoom: place.get().zoom + step }),
  };
}
