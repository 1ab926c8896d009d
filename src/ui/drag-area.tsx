import { type ReactNode, useState } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import {
  GestureDetector,
  useCompetingGestures,
  usePanGesture,
  useTapGesture,
} from 'react-native-gesture-handler';

/** Shares of the width and the height, from 0 at the left and at the top to 1. */
export interface AreaPlace {
  x: number;
  y: number;
}

interface DragAreaProps {
  label: string;
  /** Where the knob is. */
  place: AreaPlace;
  onDrag(place: AreaPlace): void;
  /** The finger has gone, or a key was pressed: the place is chosen; null when the page has scrolled instead. */
  onRelease?(place: AreaPlace | null): void;
  /** It lies in a page that scrolls: only taps and what moves sideways are for it. */
  sideways?: boolean;
  /** A screen reader goes from the bottom up instead of from left to right. */
  upright?: boolean;
  /** How far an arrow key moves the knob. */
  step?: number;
  /** What a screen reader says of the place. */
  valueText?: string;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

const ARROWS: Record<string, AreaPlace> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

const share = (part: number, whole: number) => Math.min(1, Math.max(0, part / Math.max(1, whole)));

/** How far a finger goes before it is clear what it wants. */
const DRAG_START = 8;
const EITHER_WAY: [number, number] = [-DRAG_START, DRAG_START];

/** Follows a finger, a mouse and the arrow keys, also beyond its edges. What it lies in does not scroll meanwhile. */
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
  const placeAt = (point: AreaPlace) => ({ x: share(point.x, size.width), y: share(point.y, size.height) });
  const follow = (point: AreaPlace) => onDrag(placeAt(point));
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
  const move = (by: AreaPlace) => {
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
          event.preventDefault(); // the page would scroll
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
