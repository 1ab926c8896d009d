import { useEffect } from 'react';
import { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { type Corner, getCornerPosition, getNearestCorner, type Room, type Size } from './corners';

const SPRING = { stiffness: 342, damping: 27.5, mass: 1 };

interface CornerDrag {
  tile: Size;
  room: Room;
  /** Outlives the tile, so that it reappears where it was left. */
  memory: { corner: Corner };
}

/** Lets a tile be dragged through the window and settle in its corners. */
export function useCornerDrag({ tile, room, memory }: CornerDrag) {
  const home = () => getCornerPosition(memory.corner, tile, room);
  const x = useSharedValue(home().x);
  const y = useSharedValue(home().y);

  const { width, height, top, bottom, side } = room;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves immediately when its bounds change, and only then
  useEffect(() => {
    x.set(home().x);
    y.set(home().y);
  }, [width, height, top, bottom, side]);

  return {
    follow(dx: number, dy: number) {
      x.set(home().x + dx);
      y.set(home().y + dy);
    },
    release(dx: number, dy: number) {
      memory.corner = getNearestCorner({ x: home().x + dx, y: home().y + dy }, tile, room);
      x.set(withSpring(home().x, SPRING));
      y.set(withSpring(home().y, SPRING));
    },
    style: useAnimatedStyle(() => ({ transform: [{ translateX: x.get() }, { translateY: y.get() }] })),
  };
}
