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
  place: AreaPosition;
  onDrag(place: AreaPosition): void;
  /** Called with the position chosen by touch or keys, or with null if the page has scrolled instead. */
  onRelease?(place: AreaPosition | null): void;
  /** For an area in a scrolling page: handles only taps and horizontal movement. */
  sideways?: boolean;
  /** A screen reader adjusts it from bottom to top instead of left to right. */
  upright?: boolean;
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

const share = (part: number, whole: number) => Math.min(1, Math.max(0, part / Math.max(1, whole)));

/** How far a touch moves before its direction is clear. */
const DRAG_START = 8;
const EITHER_WAY: [number, number] = [-DRAG_START, DRAG_START];

/** Follows touch, mouse and arrow keys, even beyond its edges. The page does not scroll during a drag. */
export function DragArea(props: DragAreaProps) {
  const {
    label,
    place,
    onDrag,
    onRelease,
    sideways,
    upright,
    step = 0.02,
    valueText,
    style,
    children,
  } = props;
  const [size, setSize] = useState({ width: 1, height: 1 });
  const placeAt = (point: AreaPosition) => ({
    x: share(point.x, size.width),
    y: share(point.y, size.height),
  });
  const follow = (point: AreaPosition) => onDrag(placeAt(point));
  const pan = usePanGesture({
    runOnJS: true,
    minDistance: sideways ? undefined : 0,
    activeOffsetX: sideways ? EITHER_WAY : undefined,
    failOffsetY: sideways ? EITHER_WAY : undefined,
    // @ts-expect-error In browsers the property of the detector is lost with the next drawing.
    touchAction: sideways ? 'pan-y' : undefined,
    onBegin: (point) => {
      if (!sideways) follow(point);
    },
    onUpdate: follow,
    onFinalize: (point) => onRelease?.(point.canceled ? null : placeAt(point)),
  });
  const tap = useTapGesture({
    runOnJS: true,
    maxDistance: DRAG_START,
    // @ts-expect-error As above.
    touchAction: 'pan-y',
    onActivate: (point) => onRelease?.(placeAt(point)),
  });
  const panOrTap = useCompetingGestures(pan, tap);
  const move = (by: AreaPosition) => {
    const next = { x: share(place.x + by.x * step, 1), y: share(place.y + by.y * step, 1) };
    onDrag(next);
    onRelease?.(next);
  };
  return (
    <GestureDetector gesture={sideways ? panOrTap : pan}>
      <View
        accessible
        focusable
        accessibilityRole="adjustable"
        accessibilityLabel={label}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round((upright ? 1 - place.y : place.x) * 100)}
        aria-valuetext={valueText}
        accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
        onAccessibilityAction={({ nativeEvent }) => {
          const by = nativeEvent.actionName === 'increment' ? 1 : -1;
          move(upright ? { x: 0, y: -by } : { x: by, y: 0 });
        }}
        onKeyDown={(event) => {
          const by = ARROWS[event.nativeEvent.key];
          if (!by) return;
          event.preventDefault(); // otherwise the page would scroll
          move(by);
        }}
        onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}
        style={style}
      >
        {children}
      </View>
    </GestureDetector>
  );
}
