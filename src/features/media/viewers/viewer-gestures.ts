import type { RefObject } from 'react';
import type { View } from 'react-native';
import {
  useExclusiveGestures,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
} from 'react-native-gesture-handler';
import { cancelAnimation, useSharedValue, withDecay, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useWheelGestures } from '@/ui/wheel-gestures';
import {
  AT_REST,
  doubleTap,
  drag,
  fitInto,
  getPanLimits,
  type ImageTransform,
  type Outcome,
  pinch,
  resolveDragEnd,
  resolvePinchEnd,
  type Size,
  type Stage,
  shouldPanImage,
  zoomAt,
} from './viewer-geometry';

const TAP_DISTANCE = 12;
/** Maximum time between the two taps of a double tap; a single tap waits for this long. */
const TAP_PAUSE_MS = 250;
const PAN_START = 16;
/** Drag distance at which the neighbour has reached its full size. */
const FULL_PULL = 240;
const PAGE_TRANSITION = { duration: 180 };
const DISMISS_TRANSITION = { duration: 200 };
const ZOOMED_PAN_DECELERATION = 0.995;

interface ViewerGestureOptions {
  /** Receives wheel events. It must not move: a moving layer reports taps at the wrong position. */
  layer: RefObject<React.ComponentRef<typeof View> | null>;
  window: Size;
  /** Size of the current image, as far as it is known. */
  image: Partial<Size>;
  index: number;
  count: number;
  onPageChange(index: number): void;
  onTap(): void;
  onLeave(): void;
}

export type ViewerMotion = ReturnType<typeof useViewerGestures>['motion'];

/**
 * Moves the current image by touch, mouse and wheel without re-rendering its screen. The current page also
 * changes here, in the same frame in which the pages come to rest.
 */
export function useViewerGestures(options: ViewerGestureOptions) {
  const { layer, window, image, index, count, onPageChange, onTap, onLeave } = options;
  const page = useSharedValue(index);
  const scale = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  const pull = useSharedValue(0);
  const progress = useSharedValue(0);
  /** Target of the zoom animation, or its resting value. */
  const zoom = useSharedValue(1);
  const start = useSharedValue(AT_REST);
  /** Two fingers that move apart evenly also count as a tap. */
  const hasPinched = useSharedValue(false);

  const fitted = fitInto(window, image);
  const stage = (): Stage => {
    'worklet';
    return { window, fitted, hasPrevious: page.get() > 0, hasNext: page.get() < count - 1 };
  };
  const getTransform = (): ImageTransform => {
    'worklet';
    const isZoomed = zoom.get() > 1;
    return { scale: isZoomed ? scale.get() : 1, x: x.get(), y: y.get(), pull: pull.get() };
  };
  const moveTo = (next: ImageTransform) => {
    'worklet';
    x.set(next.x);
    y.set(next.y);
  };
  const zoomTo = (next: ImageTransform) => {
    'worklet';
    zoom.set(next.scale);
    scale.set(next.scale);
    moveTo(next);
  };
  const animateTo = (next: ImageTransform) => {
    'worklet';
    zoom.set(next.scale);
    scale.set(withTiming(next.scale));
    x.set(withTiming(next.x));
    y.set(withTiming(next.y));
  };
  const dragPageTo = (distance: number) => {
    'worklet';
    pull.set(distance);
    progress.set(Math.min(1, Math.abs(distance) / FULL_PULL));
  };
  const springBack = () => {
    'worklet';
    pull.set(withTiming(0));
    progress.set(withTiming(0));
  };

  const showPage = (next: number) => {
    'worklet';
    page.set(next);
    zoomTo(AT_REST);
    dragPageTo(0);
    scheduleOnRN(onPageChange, next);
  };
  const slidePage = (step: 1 | -1) => {
    'worklet';
    const next = page.get() + step;
    progress.set(withTiming(1, PAGE_TRANSITION));
    pull.set(
      withTiming(-step * window.width, PAGE_TRANSITION, (finished) => {
        'worklet';
        if (finished) showPage(next);
      }),
    );
  };
  const applyOutcome = (outcome: Outcome) => {
    'worklet';
    if (outcome === 'next') slidePage(1);
    else if (outcome === 'previous') slidePage(-1);
    else if (outcome === 'stay') springBack();
    else {
      progress.set(withTiming(1, DISMISS_TRANSITION));
      pull.set(
        withTiming(-window.width, DISMISS_TRANSITION, () => {
          'worklet';
          scheduleOnRN(onLeave);
        }),
      );
    }
  };
  const fling = (velocityX: number, velocityY: number) => {
    'worklet';
    const limits = getPanLimits(stage(), scale.get());
    const decay = (velocity: number, max: number) => {
      'worklet';
      return withDecay({ velocity, deceleration: ZOOMED_PAN_DECELERATION, clamp: [-max, max] });
    };
    x.set(decay(velocityX, limits.x));
    y.set(decay(velocityY, limits.y));
  };

  const pinchGesture = usePinchGesture({
    onActivate: () => {
      'worklet';
      hasPinched.set(true);
      start.set(getTransform());
    },
    onUpdate: (event) => {
      'worklet';
      zoomTo(pinch(getTransform(), start.get().scale * event.scale, stage()));
    },
    onDeactivate: () => {
      'worklet';
      const next = resolvePinchEnd({ ...getTransform(), scale: scale.get() });
      if (next.scale !== scale.get()) animateTo(next);
    },
  });
  const panGesture = usePanGesture({
    maxPointers: 1,
    activeOffsetX: [-PAN_START, PAN_START],
    activeOffsetY: [-PAN_START, PAN_START],
    onActivate: () => {
      'worklet';
      cancelAnimation(x);
      cancelAnimation(y);
      start.set(getTransform());
    },
    onUpdate: ({ translationX, translationY }) => {
      'worklet';
      const next = drag({ ...start.get(), scale: getTransform().scale }, translationX, translationY, stage());
      if (next.scale > 1) moveTo(next);
      dragPageTo(next.pull);
    },
    onDeactivate: ({ canceled, velocityX, velocityY }) => {
      'worklet';
      if (canceled) return springBack(); // a second finger was added
      const current = getTransform();
      const outcome = resolveDragEnd(current, velocityX, stage());
      applyOutcome(outcome);
      if (current.scale > 1 && outcome === 'stay') fling(current.pull === 0 ? velocityX : 0, velocityY);
    },
  });
  const doubleTapGesture = useTapGesture({
    numberOfTaps: 2,
    maxDistance: TAP_DISTANCE,
    maxDelay: TAP_PAUSE_MS,
    onActivate: (event) => {
      'worklet';
      if (!hasPinched.get()) animateTo(doubleTap(getTransform(), event.x, event.y, stage()));
    },
  });
  const tapGesture = useTapGesture({
    maxDistance: TAP_DISTANCE,
    onBegin: () => {
      'worklet';
      hasPinched.set(false);
    },
    onActivate: () => {
      'worklet';
      if (!hasPinched.get()) scheduleOnRN(onTap);
    },
  });

  useWheelGestures(layer, {
    isZoomed: (dx, dy) => shouldPanImage(getTransform(), dx, dy, stage()),
    zoom: (factor, atX, atY) => zoomTo(zoomAt(getTransform(), factor, atX, atY, stage())),
    move: (dx, dy) => moveTo(drag(getTransform(), dx, dy, stage())),
    swipeTo: dragPageTo,
    turnPage: (step) => applyOutcome(resolveDragEnd({ ...AT_REST, pull: -step * window.width }, 0, stage())),
    springBack,
  });
  return {
    gesture: useSimultaneousGestures(
      pinchGesture,
      panGesture,
      useExclusiveGestures(doubleTapGesture, tapGesture),
    ),
    motion: { page, scale, x, y, pull, progress },
    showPage,
  };
}
