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
  /** How far the whole page is dragged aside. Negative is to the left, which brings up the next page. */
  pull: number;
}

export interface Stage {
  window: Size;
  /** Size of the whole image when fitted into the window. */
  fitted: Size;
  hasPrevious: boolean;
  hasNext: boolean;
}

export type Outcome = 'next' | 'previous' | 'leave' | 'stay';

export const AT_REST: ImageTransform = { scale: 1, x: 0, y: 0, pull: 0 };

/** An image of unknown size may fill the window. */
export function fitInto(window: Size, { width, height }: Partial<Size>): Size {
  if (!width || !height) return window;
  const factor = Math.min(window.width / width, window.height / height);
  return { width: width * factor, height: height * factor };
}

function clamp(value: number, max: number, min = 0 - max): number {
  'worklet';
  return Math.min(max, Math.max(min, value));
}

/** Returns how far the centre of an image may move without any of its edges entering the window. */
export function getPanLimits({ window, fitted }: Stage, scale: number) {
  'worklet';
  return {
    x: Math.max(0, (fitted.width * scale - window.width) / 2),
    y: Math.max(0, (fitted.height * scale - window.height) / 2),
  };
}

function clampToEdges(transform: ImageTransform, stage: Stage): ImageTransform {
  'worklet';
  const limits = getPanLimits(stage, transform.scale);
  return { ...transform, x: clamp(transform.x, limits.x), y: clamp(transform.y, limits.y) };
}

/** Zooms about the centre of the window. */
export function pinch(transform: ImageTransform, scale: number, stage: Stage): ImageTransform {
  'worklet';
  return clampToEdges({ ...transform, scale: clamp(scale, MAX_SCALE, MIN_SCALE) }, stage);
}

export function resolvePinchEnd(transform: ImageTransform): ImageTransform {
  'worklet';
  return transform.scale < SNAP_BACK_THRESHOLD ? { ...AT_REST, pull: transform.pull } : transform;
}

/** Zooms about the point under the pointer. */
export function zoomAt(
  transform: ImageTransform,
  factor: number,
  x: number,
  y: number,
  stage: Stage,
): ImageTransform {
  'worklet';
  const targetScale = clamp(transform.scale * factor, MAX_SCALE, MIN_SCALE);
  const scale = factor < 1 && targetScale < SNAP_BACK_THRESHOLD ? 1 : targetScale;
  const ratio = scale / transform.scale;
  const toPointer = { x: x - stage.window.width / 2, y: y - stage.window.height / 2 };
  return clampToEdges(
    {
      ...transform,
      scale,
      x: toPointer.x + (transform.x - toPointer.x) * ratio,
      y: toPointer.y + (transform.y - toPointer.y) * ratio,
    },
    stage,
  );
}

export function doubleTap({ scale }: ImageTransform, x: number, y: number, stage: Stage): ImageTransform {
  'worklet';
  return scale > 1 ? AT_REST : zoomAt(AT_REST, DOUBLE_TAP_SCALE, x, y, stage);
}

/**
 * `start` is the place at the start of the drag. A zoomed image moves up to its edges, and then the page
 * moves.
 */
export function drag(start: ImageTransform, dx: number, dy: number, stage: Stage): ImageTransform {
  'worklet';
  if (start.scale <= 1) return { ...start, pull: dx };
  const targetX = start.x + dx;
  const transform = clampToEdges({ ...start, x: targetX, y: start.y + dy }, stage);
  const overshoot = targetX - transform.x;
  const hasPage = overshoot < 0 ? stage.hasNext : stage.hasPrevious;
  return { ...transform, pull: hasPage ? overshoot : 0 };
}

/** Whether a drag moves the image. At the edge of a zoomed image, a swipe turns the page instead. */
export function shouldPanImage(transform: ImageTransform, dx: number, dy: number, stage: Stage): boolean {
  'worklet';
  if (transform.scale <= 1) return false;
  return Math.abs(dx) <= Math.abs(dy) || drag(transform, dx, 0, stage).pull === 0;
}

/** Decides what happens when the finger is lifted at this speed. */
export function resolveDragEnd({ scale, pull }: ImageTransform, velocityX: number, stage: Stage): Outcome {
  'worklet';
  const isFling = Math.abs(velocityX) > SWIPE_VELOCITY_THRESHOLD;
  const distance = Math.abs(pull);
  if (scale > 1) {
    const isFlick = isFling && velocityX * pull > 0 && distance > EDGE_PAGE_MIN_FLICK_DISTANCE;
    if (distance <= EDGE_PAGE_DISTANCE && !isFlick) return 'stay';
    return pull < 0 ? 'next' : 'previous';
  }
  if (distance <= SWIPE_DISTANCE_THRESHOLD && !isFling) return 'stay';
  if (pull > 0) return stage.hasPrevious ? 'previous' : 'stay';
  return stage.hasNext ? 'next' : 'leave';
}
