import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Svg, { Polygon } from 'react-native-svg';
import { adjustable } from '@/ui/adjustable';

const WIDTH = 52;
const HEIGHT = 220;
const STEP = 0.1;

interface SizeSliderProps {
  /** From 0 at the bottom to 1 at the top. */
  fraction: number;
  brushSize: number;
  onChange(fraction: number): void;
  color: string;
}

/** How thick the brush is, shown as it draws. */
export function SizeSlider({ fraction, brushSize, onChange, color }: SizeSliderProps) {
  const choose = (next: number) => onChange(Math.min(1, Math.max(0, next)));
  const follow = ({ y }: { y: number }) => choose(1 - y / HEIGHT);
  const pan = usePanGesture({ runOnJS: true, minDistance: 0, onBegin: follow, onUpdate: follow });
  const size = brushSize + 4;
  const place = {
    width: size,
    height: size,
    borderRadius: size / 2,
    left: (WIDTH - size) / 2,
    top: (1 - fraction) * HEIGHT - size / 2,
  };
  return (
    <GestureDetector gesture={pan}>
      <View
        style={styles.slider}
        {...adjustable((by) => choose(fraction - by * STEP))}
        onAccessibilityAction={({ nativeEvent }) =>
          choose(fraction + (nativeEvent.actionName === 'increment' ? STEP : -STEP))
        }
        accessibilityLabel="Толщина"
        accessibilityValue={{ min: 0, max: 100, now: Math.round(fraction * 100) }}
      >
        <Svg width={44} height={HEIGHT} style={styles.track}>
          <Polygon points={`0,0 44,0 23,${HEIGHT} 21,${HEIGHT}`} fill="rgba(255,255,255,0.35)" />
        </Svg>
        <View style={[styles.thumb, place, { backgroundColor: color }]} />
      </View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  slider: { width: WIDTH, height: HEIGHT, outlineWidth: 0 },
  track: { position: 'absolute', left: 4 },
  thumb: { position: 'absolute', borderWidth: 2, borderColor: '#FFFFFF' },
});
