import { type ComponentRef, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import {
  GestureDetector,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
} from 'react-native-gesture-handler';
import Animated, {
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { EditState, EditStroke } from '@/model/types/media';
import type { ImageDimensions } from '@/platform/image-types';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade } from '@/ui/press-fill';
import { useWheelGestures } from '@/ui/wheel-gestures';
import { EditCanvas } from './edit-canvas';
import {
  clampZoomPosition,
  type Fit,
  fitImage,
  toImage,
  UNZOOMED,
  type Zoom,
  zoomBetweenPoints,
} from './stage-geometry';

const MARGIN = 12;
/** In screen points. A stroke skips points that are closer to its previous one. */
const MIN_POINT_DISTANCE = 2;
/** From this zoom on, the image can be moved and reset. */
const MIN_ZOOM_TO_MOVE = 1.01;
const RESET_ANIMATION = { duration: 200 };

interface DrawStageProps {
  state: EditState;
  /** Size of the area around the image. */
  stage: ImageDimensions;
  tool: EditStroke['tool'];
  color: string;
  /** In screen points, regardless of the zoom. */
  brushSize: number;
  onStroke(stroke: EditStroke): void;
}

/** One finger draws, two fingers zoom and pan. */
export function DrawStage({ state, stage, tool, color, brushSize, onStroke }: DrawStageProps) {
  const fit = fitImage(state, stage, MARGIN);
  const { currentZoom, setZoom, resetZoom, isZoomed, pinch, zoomStyle } = useZoom(fit);
  const layer = useRef<ComponentRef<typeof View>>(null);
  const origin = useRef({ x: 0, y: 0 });
  useWheelGestures(layer, {
    canMove: () => isZoomed,
    zoom: (factor, x, y) => {
      const point = { x: x - origin.current.x, y: y - origin.current.y };
      setZoom(zoomBetweenPoints(currentZoom.get(), factor, point, point, fit));
    },
    move: (dx, dy) => {
      const { zoom, x, y } = currentZoom.get();
      setZoom(clampZoomPosition({ zoom, x: x + dx, y: y + dy }, fit));
    },
  });

  const [liveStroke, setLiveStroke] = useState<EditStroke | null>(null);
  // The state alone would be outdated when several touch events arrive between two renders.
  const currentStroke = useRef<EditStroke | null>(null);
  const updateStroke = (stroke: EditStroke | null) => {
    currentStroke.current = stroke;
    setLiveStroke(stroke);
  };
  const pan = usePanGesture({
    runOnJS: true,
    minDistance: 0,
    onBegin: ({ x, y }) => {
      const current = currentZoom.get();
      const width = brushSize / fit.scale / current.zoom;
      updateStroke({ tool, color, width, points: [toImage({ x, y }, current, fit, state)] });
    },
    onTouchesDown: ({ numberOfTouches }) => {
      if (numberOfTouches > 1) updateStroke(null); // two fingers zoom instead
    },
    onUpdate: ({ x, y }) => {
      const stroke = currentStroke.current;
      const last = stroke?.points.at(-1);
      if (!stroke || !last) return;
      const current = currentZoom.get();
      const point = toImage({ x, y }, current, fit, state);
      const distance = Math.hypot(point.x - last.x, point.y - last.y) * fit.scale * current.zoom;
      if (distance >= MIN_POINT_DISTANCE) updateStroke({ ...stroke, points: [...stroke.points, point] });
    },
    onFinalize: () => {
      const stroke = currentStroke.current;
      updateStroke(null);
      const isArrowWithoutLength = stroke?.tool === 'arrow' && stroke.points.length < 2;
      if (stroke && !isArrowWithoutLength) onStroke(stroke);
    },
  });
  const gesture = useSimultaneousGestures(pan, pinch);

  return (
    <>
      <GestureDetector gesture={gesture}>
        <View
          ref={layer}
          style={StyleSheet.absoluteFill}
          onLayout={() =>
            layer.current?.measureInWindow((x, y) => {
              origin.current = { x, y };
            })
          }
        >
          <Animated.View
            style={[
              styles.image,
              { left: fit.x, top: fit.y, width: fit.width, height: fit.height },
              zoomStyle,
            ]}
          >
            <EditCanvas state={state} live={liveStroke} width={fit.width} height={fit.height} />
          </Animated.View>
        </View>
      </GestureDetector>
      {isZoomed ? (
        <Pressable
          style={pressFade(styles.reset)}
          onPress={resetZoom}
          accessibilityRole="button"
          accessibilityLabel="Отдалить"
        >
          <MaterialCommunityIcons name="arrow-collapse" size={16} color="#FFFFFF" />
          <Text style={styles.resetText}>Отдалить</Text>
        </Pressable>
      ) : null}
    </>
  );
}

function useZoom(fit: Fit) {
  const currentZoom = useSharedValue<Zoom>(UNZOOMED);
  const pinchStart = useSharedValue({ zoom: UNZOOMED, x: 0, y: 0 });
  const [isZoomed, setZoomed] = useState(false);
  useAnimatedReaction(
    () => currentZoom.get().zoom > MIN_ZOOM_TO_MOVE,
    (current, previous) => {
      if (current !== previous) scheduleOnRN(setZoomed, current);
    },
  );
  const pinch = usePinchGesture({
    onActivate: ({ focalX, focalY }) => {
      'worklet';
      pinchStart.set({ zoom: currentZoom.get(), x: focalX, y: focalY });
    },
    onUpdate: ({ scale, focalX, focalY }) => {
      'worklet';
      const from = pinchStart.get();
      currentZoom.set(zoomBetweenPoints(from.zoom, scale, from, { x: focalX, y: focalY }, fit));
    },
  });
  const zoomStyle = useAnimatedStyle(() => {
    const { zoom, x, y } = currentZoom.get();
    return { transform: [{ translateX: x }, { translateY: y }, { scale: zoom }] };
  });
  return {
    currentZoom,
    setZoom: (zoom: Zoom) => currentZoom.set(zoom),
    resetZoom: () => currentZoom.set(withTiming(UNZOOMED, RESET_ANIMATION)),
    isZoomed,
    pinch,
    zoomStyle,
  };
}

const styles = StyleSheet.create({
  image: { position: 'absolute', transformOrigin: 'top left' },
  reset: {
    position: 'absolute',
    top: 12,
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: 18,
    backgroundColor: 'rgba(40,40,40,0.85)',
  },
  resetText: { color: '#FFFFFF', fontSize: 14, fontWeight: '600' },
});
