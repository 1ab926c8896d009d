import { useRef } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import type { EditState } from '@/model/types/media';
import type { ImageArea, ImageDimensions } from '@/platform/image-types';
import { EditCanvas } from './edit-canvas';
import { type CropTarget, dragCrop, findCropTarget, fitImage } from './stage-geometry';

const MARGIN = 28;

interface CropStageProps {
  state: EditState;
  /** The area to keep, in pixels of the image. */
  rect: ImageArea;
  onRectChange(rect: ImageArea): void;
  stage: ImageDimensions;
}

/** The image with a frame that can be moved, or resized by its corners. */
export function CropStage({ state, rect, onRectChange, stage }: CropStageProps) {
  const fit = fitImage(state, stage, MARGIN);
  const frame = {
    x: rect.x * fit.scale,
    y: rect.y * fit.scale,
    width: rect.width * fit.scale,
    height: rect.height * fit.scale,
  };
  const drag = useRef<{ target: CropTarget; start: ImageArea } | null>(null);
  const pan = usePanGesture({
    runOnJS: true,
    minDistance: 0,
    maxPointers: 1,
    onBegin: ({ x, y }) => {
      const target = findCropTarget({ x, y }, frame);
      drag.current = target && { target, start: rect };
    },
    onUpdate: ({ translationX, translationY }) => {
      if (!drag.current) return;
      const offset = { x: translationX / fit.scale, y: translationY / fit.scale };
      onRectChange(dragCrop(drag.current, offset, state, fit.scale));
    },
    onFinalize: () => {
      drag.current = null;
    },
  });
  const position = { left: fit.x, top: fit.y, width: fit.width, height: fit.height };
  return (
    <GestureDetector gesture={pan}>
      <View style={[styles.image, position]} testID="crop-stage">
        <EditCanvas state={state} width={fit.width} height={fit.height} />
        <Frame frame={frame} />
      </View>
    </GestureDetector>
  );
}

function Frame({ frame: { x, y, width, height } }: { frame: ImageArea }) {
  return (
    <View style={styles.overlay}>
      <View style={[styles.dim, { top: 0, left: 0, right: 0, height: y }]} />
      <View style={[styles.dim, { top: y + height, left: 0, right: 0, bottom: 0 }]} />
      <View style={[styles.dim, { top: y, left: 0, width: x, height }]} />
      <View style={[styles.dim, { top: y, left: x + width, right: 0, height }]} />
      <View style={[styles.frame, { left: x, top: y, width, height }]}>
        {THIRDS.map((style, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: there are always the same four
          <View key={index} style={[styles.third, style]} />
        ))}
        {CORNERS.map((style, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: there are always the same four
          <View key={index} style={[styles.corner, style]} />
        ))}
      </View>
    </View>
  );
}

const THIRDS: ViewStyle[] = ['33.33%', '66.66%'].flatMap((at): ViewStyle[] => [
  { top: at as `${number}%`, left: 0, right: 0, height: 1 },
  { left: at as `${number}%`, top: 0, bottom: 0, width: 1 },
]);

const CORNERS: ViewStyle[] = [
  { top: -3, left: -3, borderTopWidth: 4, borderLeftWidth: 4 },
  { top: -3, right: -3, borderTopWidth: 4, borderRightWidth: 4 },
  { bottom: -3, left: -3, borderBottomWidth: 4, borderLeftWidth: 4 },
  { bottom: -3, right: -3, borderBottomWidth: 4, borderRightWidth: 4 },
];

const styles = StyleSheet.create({
  image: { position: 'absolute' },
  overlay: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  dim: { position: 'absolute', backgroundColor: 'rgba(0,0,0,0.55)' },
  frame: { position: 'absolute', borderWidth: 1, borderColor: '#FFFFFF' },
  third: { position: 'absolute', backgroundColor: 'rgba(255,255,255,0.5)' },
  corner: { position: 'absolute', width: 22, height: 22, borderColor: '#FFFFFF' },
});
