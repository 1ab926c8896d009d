/** Computes where touch, mouse, wheel and trackpad move the current image. Lengths are in window points. */

export const MIN_SCALE = 1;
export const MAX_SCALE = 4;
const SNAP_BACK_THRESHOLD = 1.05;
const DOUBLE_TAP_SCALE = 2.5;
const SWIPE_DISTANCE_THRESHOLD = 120;
/** Points per second. */
const SWIPE_VELOCITY_THRESHOLD = 800;
/** How far a zoomed image must be dragged beyond its edge to turn the page. */
const EDGE_PAGE_DISTANCE = 80;
/** A fast drag turns the page from this distance on. */
const EDGE_PAGE_MIN_FLICK_DISTANCE = 24;

export interface Size {
  width: number;
  height: number;
}

export interface ImageTransform {
  scale: number;
  /** Offset from the centre of the window to that of the image. */
  x: number;
  y: number;
  /** How far the whole page is dragged sideways. Negative is to the left, which brings up the next page. */
  swipeOffset: number;
}

export interface PageLayout {
  window: Size;
  /** Size of the whole image when fitted into the window. */
  fittedSize: Size;
  hasPrevious: boolean;
  hasNext: boolean;
}

export type Outcome = 'next' | 'previous' | 'leave' | 'stay';

export const AT_REST: ImageTransform = { scale: 1, x: 0, y: 0, swipeOffset: 0 };

/** Returns the size of an image fitted into the window. An image of unknown size may fill the window. */
export function fitInto(window: Size, { width, height }: Partial<Size>): Size {
  if (!width || !height) return window;
  const factor = Math.min(window.width / width, window.height / height);
  return { width: width * factor, height: height * factor };
}

function clamp(value: number, max: number, min = 0 - max /* never -0 */): number {
  'worklet';
  return Math.min(max, Math.max(min, value));
}

/** Returns how far the centre of an image may move without any of its edges entering the window. */
export function getPanLimits({ window, fittedSize }: PageLayout, scale: number) {
  'worklet';
  return {
    x: Math.max(0, (fittedSize.width * scale - window.width) / 2),
    y: Math.max(0, (fittedSize.height * scale - window.height) / 2),
  };
}

function clampToEdges(transform: ImageTransform, layout: PageLayout): ImageTransform {
  'worklet';
  const limits = getPanLimits(layout, transform.scale);
  return { ...transform, x: clamp(transform.x, limits.x), y: clamp(transform.y, limits.y) };
}

/** Zooms about the centre of the window. */
export function pinch(transform: ImageTransform, scale: number, layout: PageLayout): ImageTransform {
  'worklet';
  return clampToEdges({ ...transform, scale: clamp(scale, MAX_SCALE, MIN_SCALE) }, layout);
}

/** Returns to the whole image if it is barely zoomed. */
export function resolvePinchEnd(transform: ImageTransform): ImageTransform {
  'worklet';
  return transform.scale < SNAP_BACK_THRESHOLD
    ? { ...AT_REST, swipeOffset: transform.swipeOffset }
    : transform;
}

/** Zooms about the point under the pointer. */
export function zoomAt(
  transform: ImageTransform,
  factor: number,
  x: number,
  y: number,
  layout: PageLayout,
): ImageTransform {
  'worklet';
  const targetScale = clamp(transform.scale * factor, MAX_SCALE, MIN_SCALE);
  const scale = factor < 1 && targetScale < SNAP_BACK_THRESHOLD ? 1 : targetScale;
  const ratio = scale / transform.scale;
  const toPointer = { x: x - layout.window.width / 2, y: y - layout.window.height / 2 };
  return clampToEdges(
    {
      ...transform,
      scale,
      x: toPointer.x + (transform.x - toPointer.x) * ratio,
      y: toPointer.y + (transform.y - toPointer.y) * ratio,
    },
    layout,
  );
}

/** Zooms in at the finger, or back out. */
export function doubleTap(
  { scale }: ImageTransform,
  x: number,
  y: number,
  layout: PageLayout,
): ImageTransform {
  'worklet';
  return scale > 1 ? AT_REST : zoomAt(AT_REST, DOUBLE_TAP_SCALE, x, y, layout);
}

/** Moves a zoomed image up to its edge, then the page. `start` is the transform before the drag. */
export function drag(start: ImageTransform, dx: number, dy: number, layout: PageLayout): ImageTransform {
  'worklet';
  if (start.scale <= 1) return { ...start, swipeOffset: dx };
  const targetX = start.x + dx;
  const transform = clampToEdges({ ...start, x: targetX, y: start.y + dy }, layout);
  const overshoot = targetX - transform.x;
  const hasPage = overshoot < 0 ? layout.hasNext : layout.hasPrevious;
  return { ...transform, swipeOffset: hasPage ? overshoot : 0 };
}

/** Returns whether a drag moves the image. At the edge of a zoomed image, a swipe turns the page instead. */
export function shouldPanImage(
  transform: ImageTransform,
  dx: number,
  dy: number,
  layout: PageLayout,
): boolean {
  'worklet';
  if (transform.scale <= 1) return false;
  return Math.abs(dx) <= Math.abs(dy) || drag(transform, dx, 0, layout).swipeOffset === 0;
}

/** Decides what happens when the finger is lifted at this speed. */
export function resolveDragEnd(
  { scale, swipeOffset }: ImageTransform,
  velocityX: number,
  layout: PageLayout,
): Outcome {
  'worklet';
  const isFast = Math.abs(velocityX) > SWIPE_VELOCITY_THRESHOLD;
  const distance = Math.abs(swipeOffset);
  if (scale > 1) {
    const isMovingOutwards = velocityX * swipeOffset > 0;
    const isFlick = isFast && isMovingOutwards && distance > EDGE_PAGE_MIN_FLICK_DISTANCE;
    if (distance <= EDGE_PAGE_DISTANCE && !isFlick) return 'stay';
    return swipeOffset < 0 ? 'next' : 'previous';
  }
  if (distance <= SWIPE_DISTANCE_THRESHOLD && !isFast) return 'stay';
  if (swipeOffset > 0) return layout.hasPrevious ? 'previous' : 'stay';
  return layout.hasNext ? 'next' : 'leave';
}
