import { useId } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { type AreaPosition, DragArea } from '@/ui/drag-area';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { type HsvColor, hsvToHex } from './hsv';

const AREA_HEIGHT = 170;
const BAR_HEIGHT = 26;
const KNOB_SIZE = 26;
const HUES = [0, 60, 120, 180, 240, 300, 360];
const MAX_HUE = 359.99; // at 360 the hue is red again

interface ControlProps {
  hsv: HsvColor;
  onChange(hsv: HsvColor): void;
}

/** Shades of one hue: from white to the pure colour horizontally, and to black at the bottom. */
export function SaturationValueArea({ hsv, onChange }: ControlProps) {
  const styles = useStyles();
  const id = useId().replace(/\W/g, '');
  const pureColor = hsvToHex({ h: hsv.h, s: 1, v: 1 });
  const position = { x: hsv.s, y: 1 - hsv.v };
  return (
    <DragArea
      label="Насыщенность и яркость"
      position={position}
      onDrag={({ x, y }) => onChange({ h: hsv.h, s: x, v: 1 - y })}
      style={styles.area}
    >
      <Svg style={styles.drawing} width="100%" height="100%">
        <Defs>
          <LinearGradient id={`${id}s`} x1="0" y1="0" x2="1" y2="0">
            <Stop offset="0" stopColor="#FFFFFF" />
            <Stop offset="1" stopColor={pureColor} />
          </LinearGradient>
          <LinearGradient id={`${id}v`} x1="0" y1="0" x2="0" y2="1">
            <Stop offset="0" stopColor="#000000" stopOpacity={0} />
            <Stop offset="1" stopColor="#000000" stopOpacity={1} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" rx={12} fill={`url(#${id}s)`} />
        <Rect width="100%" height="100%" rx={12} fill={`url(#${id}v)`} />
      </Svg>
      <Knob position={position} color={hsvToHex(hsv)} />
    </DragArea>
  );
}

export function HueBar({ hsv, onChange }: ControlProps) {
  const styles = useStyles();
  const id = useId().replace(/\W/g, '');
  const position = { x: hsv.h / 360, y: 0.5 };
  return (
    <DragArea
      label="Оттенок"
      position={position}
      onDrag={({ x }) => onChange({ ...hsv, h: Math.min(MAX_HUE, x * 360) })}
      style={styles.bar}
    >
      <Svg style={styles.drawing} width="100%" height="100%">
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="1" y2="0">
            {HUES.map((h) => (
              <Stop key={h} offset={h / 360} stopColor={hsvToHex({ h, s: 1, v: 1 })} />
            ))}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" rx={BAR_HEIGHT / 2} fill={`url(#${id})`} />
      </Svg>
      <Knob position={position} color={hsvToHex({ h: hsv.h, s: 1, v: 1 })} />
    </DragArea>
  );
}

function Knob({ position, color }: { position: AreaPosition; color: string }) {
  const styles = useStyles();
  return (
    <View
      style={[
        styles.knob,
        { left: `${position.x * 100}%`, top: `${position.y * 100}%`, backgroundColor: color },
      ]}
    />
  );
}

interface SwatchProps {
  label: string;
  color: string;
  selected: boolean;
  onPress(): void;
}

export function Swatch({ label, color, selected, onPress }: SwatchProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...hitArea(6)}
      accessibilityRole="radio"
      accessibilityLabel={label}
      aria-checked={selected}
      style={[styles.ring, selected && styles.selectedRing]}
      onPress={onPress}
    >
      <View style={[styles.dot, { backgroundColor: color }]} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  area: { height: AREA_HEIGHT, borderRadius: 12 },
  bar: { height: BAR_HEIGHT, borderRadius: BAR_HEIGHT / 2 },
  drawing: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  knob: {
    position: 'absolute',
    width: KNOB_SIZE,
    height: KNOB_SIZE,
    marginLeft: -KNOB_SIZE / 2,
    marginTop: -KNOB_SIZE / 2,
    borderWidth: 3,
    borderColor: '#FFFFFF',
    borderRadius: KNOB_SIZE / 2,
    boxShadow: '0 1px 4px rgba(0,0,0,0.35)',
    pointerEvents: 'none',
  },
  ring: { padding: 3, borderWidth: 2, borderColor: 'transparent', borderRadius: 20 },
  selectedRing: { borderColor: colors.accent },
  dot: { width: 28, height: 28, borderWidth: 1, borderColor: colors.border, borderRadius: 14 },
}));
