import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import type { Corner, Size } from './corners';
import { useCornerDrag } from './use-corner-drag';

export const PREVIEW_HEIGHT = 152;
const TILE_SIZE = { width: 104, height: PREVIEW_HEIGHT };
const SIDE_MARGIN = 16;
/** Where the user last left the self-view. */
const memory: { corner: Corner } = { corner: 'top-right' };

interface DraggablePreviewProps {
  window: Size;
  /** Space kept free above and below. */
  top: number;
  bottom: number;
  /** Receives no touches. */
  children: ReactNode;
}

/** Draggable frame for the self-view. */
export function DraggablePreview({ window, top, bottom, children }: DraggablePreviewProps) {
  const { dragBy, release, style } = useCornerDrag({
    tile: TILE_SIZE,
    bounds: { ...window, top, bottom, side: SIDE_MARGIN },
    memory,
  });
  const drag = usePanGesture({
    runOnJS: true,
    minDistance: 0,
    onUpdate: ({ translationX, translationY }) => dragBy(translationX, translationY),
    onDeactivate: ({ translationX, translationY }) => release(translationX, translationY),
  });
  return (
    <GestureDetector gesture={drag}>
      {/* The native module finds it by this id. */}
      <Animated.View id="call-preview" collapsable={false} style={[styles.tile, style]}>
        <View style={styles.content}>{children}</View>
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  tile: {
    ...TILE_SIZE,
    position: 'absolute',
    top: 0,
    left: 0,
    overflow: 'hidden',
    borderRadius: 14,
  },
  content: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
});
