import { StyleSheet, View } from 'react-native';
import Svg, { Polygon } from 'react-native-svg';
import { DragArea } from '@/ui/drag-area';

const WIDTH = 52;
const HEIGHT = 220;
const THUMB_BORDER = 2;

interface SizeSliderProps {
  /** From 0 at the bottom to 1 at the top. */
  fraction: number;
  brushSize: number;
  onChange(fraction: number): void;
  color: string;
}

/** Slider for the brush size, with a preview at the size it draws. */
export function SizeSlider({ fraction, brushSize, onChange, color }: SizeSliderProps) {
  const size = brushSize + 2 * THUMB_BORDER;
  const thumbLayout = {
    width: size,
    height: size,
    borderRadius: size / 2,
    left: (WIDTH - size) / 2,
    top: (1 - fraction) * HEIGHT - size / 2,
  };
  return (
    <DragArea
      vertical
      label="Толщина"
      position={{ x: 0.5, y: 1 - fraction }}
      step={0.1}
      onDrag={({ y }) => onChange(1 - y)}
      style={styles.slider}
    >
      <Svg width={44} height={HEIGHT} style={styles.track}>
        <Polygon points={`0,0 44,0 23,${HEIGHT} 21,${HEIGHT}`} fill="rgba(255,255,255,0.35)" />
      </Svg>
      <View style={[styles.thumb, thumbLayout, { backgroundColor: color }]} />
    </DragArea>
  );
}

const styles = StyleSheet.create({
  slider: { width: WIDTH, height: HEIGHT, outlineWidth: 0 },
  track: { position: 'absolute', left: 4 },
  thumb: { position: 'absolute', borderWidth: THUMB_BORDER, borderColor: '#FFFFFF' },
});
