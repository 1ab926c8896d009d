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
  type PageLayout,
  pinch,
  resolveDragEnd,
  resolvePinchEnd,
  type Size,
  shouldPanImage,
  zoomAt,
} from './viewer-geometry';

const MAX_TAP_DISTANCE = 12;
/** Maximum time between the two taps of a double tap; a single tap waits for this long. */
const DOUBLE_TAP_DELAY_MS = 250;
const MIN_PAN_DISTANCE = 16;
/** Drag distance at which the neighbouring page has reached its full size. */
const FULL_SWIPE_DISTANCE = 240;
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
  const swipeOffset = useSharedValue(0);
  /** Progress of the swipe to the neighbouring page, from 0 to 1. */
  const progress = useSharedValue(0);
  /** Where the animation of `scale` ends. */
  const targetScale = useSharedValue(1);
  const start = useSharedValue(AT_REST);
  /** Set because two fingers that move apart evenly also count as a tap. */
  const hasPinched = useSharedValue(false);

  const fittedSize = fitInto(window, image);
  const getLayout = (): PageLayout => {
    'worklet';
    return { window, fittedSize, hasPrevious: page.get() > 0, hasNext: page.get() < count - 1 };
  };
  const getTransform = (): ImageTransform => {
    'worklet';
    const isZoomed = targetScale.get() > 1;
    return { scale: isZoomed ? scale.get() : 1, x: x.get(), y: y.get(), swipeOffset: swipeOffset.get() };
  };
  const moveTo = (transform: ImageTransform) => {
    'worklet';
    x.set(transform.x);
    y.set(transform.y);
  };
  const zoomTo = (transform: ImageTransform) => {
    'worklet';
    targetScale.set(transform.scale);
    scale.set(transform.scale);
    moveTo(transform);
  };
  const animateTo = (transform: ImageTransform) => {
    'worklet';
    targetScale.set(transform.scale);
    scale.set(withTiming(transform.scale));
    x.set(withTiming(transform.x));
    y.set(withTiming(transform.y));
  };
  const dragPageTo = (distance: number) => {
    'worklet';
    swipeOffset.set(distance);
    progress.set(Math.min(1, Math.abs(distance) / FULL_SWIPE_DISTANCE));
  };
  const springBack = () => {
    'worklet';
    swipeOffset.set(withTiming(0));
    progress.set(withTiming(0));
  };

  const showPage = (nextPage: number) => {
    'worklet';
    page.set(nextPage);
    zoomTo(AT_REST);
    dragPageTo(0);
    scheduleOnRN(onPageChange, nextPage);
  };
  const slidePage = (step: 1 | -1) => {
    'worklet';
    const nextPage = page.get() + step;
    progress.set(withTiming(1, PAGE_TRANSITION));
    swipeOffset.set(
      withTiming(-step * window.width, PAGE_TRANSITION, (finished) => {
        'worklet';
        if (finished) showPage(nextPage);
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
      swipeOffset.set(
        withTiming(-window.width, DISMISS_TRANSITION, () => {
          'worklet';
          scheduleOnRN(onLeave);
        }),
      );
    }
  };
  const fling = (velocityX: number, velocityY: number) => {
    'worklet';
    const limits = getPanLimits(getLayout(), scale.get());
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
      zoomTo(pinch(getTransform(), start.get().scale * event.scale, getLayout()));
    },
    onDeactivate: () => {
      'worklet';
      const transform = resolvePinchEnd({ ...getTransform(), scale: scale.get() });
      if (transform.scale !== scale.get()) animateTo(transform);
    },
  });
  const panGesture = usePanGesture({
    maxPointers: 1,
    activeOffsetX: [-MIN_PAN_DISTANCE, MIN_PAN_DISTANCE],
    activeOffsetY: [-MIN_PAN_DISTANCE, MIN_PAN_DISTANCE],
    onActivate: () => {
      'worklet';
      cancelAnimation(x);
      cancelAnimation(y);
      start.set(getTransform());
    },
    onUpdate: ({ translationX, translationY }) => {
      'worklet';
      const transform = drag(
        { ...start.get(), scale: getTransform().scale },
        translationX,
        translationY,
        getLayout(),
      );
      if (transform.scale > 1) moveTo(transform);
      dragPageTo(transform.swipeOffset);
    },
    onDeactivate: ({ canceled, velocityX, velocityY }) => {
      'worklet';
      if (canceled) return springBack(); // a second finger was added
      const current = getTransform();
      const outcome = resolveDragEnd(current, velocityX, getLayout());
      applyOutcome(outcome);
      if (current.scale > 1 && outcome === 'stay')
        fling(current.swipeOffset === 0 ? velocityX : 0, velocityY);
    },
  });
  const doubleTapGesture = useTapGesture({
    numberOfTaps: 2,
    maxDistance: MAX_TAP_DISTANCE,
    maxDelay: DOUBLE_TAP_DELAY_MS,
    onActivate: (event) => {
      'worklet';
      if (!hasPinched.get()) animateTo(doubleTap(getTransform(), event.x, event.y, getLayout()));
    },
  });
  const tapGesture = useTapGesture({
    maxDistance: MAX_TAP_DISTANCE,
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
    canMove: (dx, dy) => shouldPanImage(getTransform(), dx, dy, getLayout()),
    zoom: (factor, atX, atY) => zoomTo(zoomAt(getTransform(), factor, atX, atY, getLayout())),
    move: (dx, dy) => moveTo(drag(getTransform(), dx, dy, getLayout())),
    swipeTo: dragPageTo,
    // Has the same outcome as dragging the page out of the window.
    turnPage: (step) =>
      applyOutcome(resolveDragEnd({ ...AT_REST, swipeOffset: -step * window.width }, 0, getLayout())),
    springBack,
  });
  return {
    gesture: useSimultaneousGestures(
      pinchGesture,
      panGesture,
      useExclusiveGestures(doubleTapGesture, tapGesture),
    ),
    motion: { page, scale, x, y, swipeOffset, progress },
    showPage,
  };
}
