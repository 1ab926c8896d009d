import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import type { Corner, Size } from './corners';
import { useCornerDrag } from './use-corner-drag';

export const PREVIEW_HEIGHT = 152;
const TILE = { width: 104, height: PREVIEW_HEIGHT };
const SIDE = 16;
const memory: { corner: Corner } = { corner: 'top-right' };

interface DraggablePreviewProps {
  window: Size;
  /** Space kept free above and below. */
  top: number;
  bottom: number;
  /** They receive no touches. */
  children: ReactNode;
}

/** Draggable frame for the self-view. */
export function DraggablePreview({ window, top, bottom, children }: DraggablePreviewProps) {
  const { follow, release, style } = useCornerDrag({
    tile: TILE,
    room: { ...window, top, bottom, side: SIDE },
    memory,
  });
  const drag = usePanGesture({
    runOnJS: true,
    minDistance: 0,
    onUpdate: ({ translationX, translationY }) => follow(translationX, translationY),
    onDeactivate: ({ translationX, translationY }) => release(translationX, translationY),
  });
  return (
    <GestureDetector gesture={drag}>
      {/* The native module finds it by this name. */}
      <Animated.View id="call-preview" collapsable={false} style={[styles.tile, style]}>
        <View style={styles.picture}>{children}</View>
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  tile: {
    ...TILE,
    position: 'absolute',
    top: 0,
    left: 0,
    overflow: 'hidden',
    borderRadius: 14,
  },
  picture: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
});
