import { type ReactNode, useState } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import {
  GestureDetector,
  useCompetingGestures,
  usePanGesture,
  useTapGesture,
} from 'react-native-gesture-handler';

/** Fractions of the width and height, from 0 at the top left to 1. */
export interface AreaPosition {
  x: number;
  y: number;
}

interface DragAreaProps {
  label: string;
  /** Position of the knob. */
  position: AreaPosition;
  onDrag(position: AreaPosition): void;
  /** Called with the position chosen by touch or keys, or with null if the page has scrolled instead. */
  onRelease?(position: AreaPosition | null): void;
  /** For an area in a scrolling page: handles only taps and horizontal drags. */
  horizontalOnly?: boolean;
  /** Its value for screen readers increases from bottom to top instead of left to right. */
  vertical?: boolean;
  /** How far an arrow key moves the knob. */
  step?: number;
  /** What a screen reader says for the position. */
  valueText?: string;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

const ARROWS: Record<string, AreaPosition> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

const toFraction = (value: number, total: number) => Math.min(1, Math.max(0, value / Math.max(1, total)));

/** How far a touch moves before its direction is clear. */
const DRAG_THRESHOLD = 8;
const DRAG_OFFSETS: [number, number] = [-DRAG_THRESHOLD, DRAG_THRESHOLD];

/** Follows touch, mouse and arrow keys, even beyond its edges. The page does not scroll during a drag. */
export function DragArea(props: DragAreaProps) {
  const {
    label,
    position,
    onDrag,
    onRelease,
    horizontalOnly,
    vertical,
    step = 0.02,
    valueText,
    style,
    children,
  } = props;
  const [size, setSize] = useState({ width: 1, height: 1 });
  const toPosition = (point: AreaPosition) => ({
    x: toFraction(point.x, size.width),
    y: toFraction(point.y, size.height),
  });
  const updatePosition = (point: AreaPosition) => onDrag(toPosition(point));
  const pan = usePanGesture({
    runOnJS: true,
    minDistance: horizontalOnly ? undefined : 0,
    activeOffsetX: horizontalOnly ? DRAG_OFFSETS : undefined,
    failOffsetY: horizontalOnly ? DRAG_OFFSETS : undefined,
    // @ts-expect-error In browsers, the detector's own property is lost on the next render.
    touchAction: horizontalOnly ? 'pan-y' : undefined,
    onBegin: (point) => {
      if (!horizontalOnly) updatePosition(point);
    },
    onUpdate: updatePosition,
    onFinalize: (point) => onRelease?.(point.canceled ? null : toPosition(point)),
  });
  const tap = useTapGesture({
    runOnJS: true,
    maxDistance: DRAG_THRESHOLD,
    // @ts-expect-error In browsers, the detector's own property is lost on the next render.
    touchAction: 'pan-y',
    onActivate: (point) => onRelease?.(toPosition(point)),
  });
  const panOrTap = useCompetingGestures(pan, tap);
  const move = (direction: AreaPosition) => {
    const next = {
      x: toFraction(position.x + direction.x * step, 1),
      y: toFraction(position.y + direction.y * step, 1),
    };
    onDrag(next);
    onRelease?.(next);
  };
  return (
    <GestureDetector gesture={horizontalOnly ? panOrTap : pan}>
      <View
        accessible
        focusable
        accessibilityRole="adjustable"
        accessibilityLabel={label}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round((vertical ? 1 - position.y : position.x) * 100)}
        aria-valuetext={valueText}
        accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
        onAccessibilityAction={({ nativeEvent }) => {
          const direction = nativeEvent.actionName === 'increment' ? 1 : -1;
          move(vertical ? { x: 0, y: -direction } : { x: direction, y: 0 });
        }}
        onKeyDown={(event) => {
          const direction = ARROWS[event.nativeEvent.key];
          if (!direction) return;
          event.preventDefault(); // otherwise the page would scroll
          move(direction);
        }}
        onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}
        style={style}
      >
        {children}
      </View>
    </GestureDetector>
  );
}
