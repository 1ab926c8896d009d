import { StyleSheet } from 'react-native';
import Svg, { Circle } from 'react-native-svg';

interface ProgressRingProps {
  size: number;
  strokeWidth: number;
  color: string;
  /** Colour of the full ring, under the progress. */
  trackColor?: string;
  /** From 0 to 1. */
  progress: number;
}

/** Ring that fills clockwise from the top. Overlays its parent. */
export function ProgressRing({ size, strokeWidth, color, trackColor, progress }: ProgressRingProps) {
  const center = size / 2;
  const radius = (size - strokeWidth) / 2;
  const circumference = 2 * Math.PI * radius;
  const circle = { cx: center, cy: center, r: radius, strokeWidth, fill: 'none' };
  return (
    <Svg aria-hidden width={size} height={size} style={StyleSheet.absoluteFill} pointerEvents="none">
      {trackColor ? <Circle {...circle} stroke={trackColor} /> : null}
      <Circle
        {...circle}
        stroke={color}
        strokeLinecap="round"
        strokeDasharray={[circumference, circumference]}
        strokeDashoffset={circumference * (1 - Math.max(0, Math.min(1, progress)))}
        transform={`rotate(-90 ${center} ${center})`}
      />
    </Svg>
  );
}
