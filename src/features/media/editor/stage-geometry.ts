import type { ImageArea, ImageDimensions } from '@/platform/image-types';

export const ZOOM_MAX = 6;
/** In screen points: how far from a corner of the crop frame a touch still grabs it. */
export const CROP_HANDLE_REACH = 36;
/** In screen points. */
const MIN_CROP_SIZE = 48;

interface Point {
  x: number;
  y: number;
}

/** Position of an image in its stage: points per pixel, and its corner and size in points. */
export interface Fit extends ImageArea {
  scale: number;
}

export function fitImage(image: ImageDimensions, stage: ImageDimensions, margin: number): Fit {
  const availableScale = Math.min(
    (stage.width - 2 * margin) / image.width,
    (stage.height - 2 * margin) / image.height,
  );
  const scale = Math.max(0.0001, availableScale);
  const [width, height] = [image.width * scale, image.height * scale];
  return { scale, width, height, x: (stage.width - width) / 2, y: (stage.height - height) / 2 };
}

/** The image is moved by x and y, then scaled about its corner. */
export type Zoom = { zoom: number; x: number; y: number };

export const UNZOOMED: Zoom = { zoom: 1, x: 0, y: 0 };

const clamp = (min: number, value: number, max: number) => {
  'worklet';
  return Math.min(max, Math.max(min, value));
};

/** Keeps the image covering the area that it fills unzoomed. */
export function clampZoomPosition({ zoom, x, y }: Zoom, fit: Fit): Zoom {
  'worklet';
  return {
    zoom,
    x: clamp(fit.width * (1 - zoom), x, 0),
    y: clamp(fit.height * (1 - zoom), y, 0),
  };
}

/** Zooms so that what was at `from` on the stage ends up at `to`. */
export function zoomBetweenPoints(start: Zoom, factor: number, from: Point, to: Point, fit: Fit): Zoom {
  'worklet';
  const zoom = clamp(1, start.zoom * factor, ZOOM_MAX);
  return clampZoomPosition(
    {
      zoom,
      x: to.x - fit.x - ((from.x - fit.x - start.x) / start.zoom) * zoom,
      y: to.y - fit.y - ((from.y - fit.y - start.y) / start.zoom) * zoom,
    },
    fit,
  );
}

/** Returns the pixel at a position on the stage, or the nearest one at the edge. */
export function toImage(point: Point, { zoom, x, y }: Zoom, fit: Fit, image: ImageDimensions): Point {
  return {
    x: clamp(0, (point.x - fit.x - x) / zoom / fit.scale, image.width),
    y: clamp(0, (point.y - fit.y - y) / zoom / fit.scale, image.height),
  };
}

export type CropTarget = 'tl' | 'tr' | 'bl' | 'br' | 'move';

/**
 * Returns which part of the crop frame a touch grabs. Both arguments are in points of the displayed image.
 */
export function findCropTarget({ x, y }: Point, frame: ImageArea): CropTarget | null {
  const [right, bottom] = [frame.x + frame.width, frame.y + frame.height];
  const corners: [CropTarget, number, number][] = [
    ['tl', frame.x, frame.y],
    ['tr', right, frame.y],
    ['bl', frame.x, bottom],
    ['br', right, bottom],
  ];
  let nearest: CropTarget | null = null;
  let nearestDistance = CROP_HANDLE_REACH;
  for (const [corner, cornerX, cornerY] of corners) {
    const distance = Math.hypot(x - cornerX, y - cornerY);
    if (distance > nearestDistance) continue;
    [nearest, nearestDistance] = [corner, distance];
  }
  const isInside = x >= frame.x && x <= right && y >= frame.y && y <= bottom;
  return nearest ?? (isInside ? 'move' : null);
}

interface CropDrag {
  target: CropTarget;
  /** The area at the start of the drag. */
  start: ImageArea;
}

/** Returns the area after a drag by `offset` pixels. `scale` is the number of screen points per pixel. */
export function dragCrop({ target, start }: CropDrag, offset: Point, image: ImageDimensions, scale: number) {
  if (target === 'move') {
    return {
      ...start,
      x: clamp(0, start.x + offset.x, image.width - start.width),
      y: clamp(0, start.y + offset.y, image.height - start.height),
    };
  }
  const minSize = {
    width: Math.min(MIN_CROP_SIZE / scale, image.width),
    height: Math.min(MIN_CROP_SIZE / scale, image.height),
  };
  let [left, top, right, bottom] = [start.x, start.y, start.x + start.width, start.y + start.height];
  const isLeftCorner = target === 'tl' || target === 'bl';
  const isTopCorner = target === 'tl' || target === 'tr';
  if (isLeftCorner) left = clamp(0, left + offset.x, right - minSize.width);
  else right = clamp(left + minSize.width, right + offset.x, image.width);
  if (isTopCorner) top = clamp(0, top + offset.y, bottom - minSize.height);
  else bottom = clamp(top + minSize.height, bottom + offset.y, image.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}
