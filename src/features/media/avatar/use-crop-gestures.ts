import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';
import { usePanGesture, usePinchGesture, useSimultaneousGestures } from 'react-native-gesture-handler';
import { useAnimatedStyle, useSharedValue } from 'react-native-reanimated';
import { useWheelGestures } from '@/ui/wheel-gestures';
import { type CropStage, type CropTransform, clampCropTransform } from './crop-geometry';

const INITIAL_TRANSFORM: CropTransform = { zoom: 1, x: 0, y: 0 };

/** Moves and zooms the image by touch, mouse and wheel without re-rendering the dialog. */
export function useCropGestures(layer: RefObject<ComponentRef<typeof View> | null>, stage: CropStage) {
  const transform = useSharedValue(INITIAL_TRANSFORM);
  const panStart = useSharedValue(INITIAL_TRANSFORM);
  const update = (changes: Partial<CropTransform>) => {
    'worklet';
    transform.set(clampCropTransform({ ...transform.get(), ...changes }, stage));
  };

  const pan = usePanGesture({
    onActivate: () => {
      'worklet';
      panStart.set(transform.get());
    },
    onUpdate: ({ translationX, translationY }) => {
      'worklet';
      update({ x: panStart.get().x + translationX, y: panStart.get().y + translationY });
    },
  });
  const pinchStartZoom = useSharedValue(1);
  const pinch = usePinchGesture({
    onActivate: () => {
      'worklet';
      pinchStartZoom.set(transform.get().zoom);
    },
    onUpdate: ({ scale }) => {
      'worklet';
      update({ zoom: pinchStartZoom.get() * scale });
    },
  });
  useWheelGestures(layer, {
    canMove: () => true,
    zoom: (factor) => update({ zoom: transform.get().zoom * factor }),
    move: (dx, dy) => update({ x: transform.get().x + dx, y: transform.get().y + dy }),
  });

  const style = useAnimatedStyle(() => {
    const { zoom, x, y } = transform.get();
    return { transform: [{ translateX: x }, { translateY: y }, { scale: zoom }] };
  });
  return {
    gesture: useSimultaneousGestures(pan, pinch),
    style,
    getTransform: () => clampCropTransform(transform.get(), stage), // the window may have been resized
    zoomBy: (step: number) => update({ zoom: transform.get().zoom + step }),
  };
}
