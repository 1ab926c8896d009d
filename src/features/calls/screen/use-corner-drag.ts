import { useEffect } from 'react';
import { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { type Bounds, type Corner, getCornerPosition, getNearestCorner, type Size } from './corners';

const SPRING = { stiffness: 342, damping: 27.5, mass: 1 };

interface CornerDragOptions {
  tile: Size;
  bounds: Bounds;
  /** Outlives the tile, so that it reappears where it was left. */
  memory: { corner: Corner };
}

/** Lets a tile be dragged through the window and settle in its corners. */
export function useCornerDrag({ tile, bounds, memory }: CornerDragOptions) {
  const getRestPosition = () => getCornerPosition(memory.corner, tile, bounds);
  const x = useSharedValue(getRestPosition().x);
  const y = useSharedValue(getRestPosition().y);

  const { width, height, top, bottom, side } = bounds;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves immediately when its bounds change, and only then
  useEffect(() => {
    x.set(getRestPosition().x);
    y.set(getRestPosition().y);
  }, [width, height, top, bottom, side]);

  return {
    dragBy(dx: number, dy: number) {
      x.set(getRestPosition().x + dx);
      y.set(getRestPosition().y + dy);
    },
    release(dx: number, dy: number) {
      memory.corner = getNearestCorner(
        { x: getRestPosition().x + dx, y: getRestPosition().y + dy },
        tile,
        bounds,
      );
      x.set(withSpring(getRestPosition().x, SPRING));
      y.set(withSpring(getRestPosition().y, SPRING));
    },
    style: useAnimatedStyle(() => ({ transform: [{ translateX: x.get() }, { translateY: y.get() }] })),
  };
}
