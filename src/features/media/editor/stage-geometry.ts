import type { ImageArea, ImageDimensions } from '@/platform/image-types';

export const ZOOM_MAX = 6;
export const CROP_HANDLE_REACH = 36;
const SMALLEST_CROP = 48;

interface Point {
  x: number;
  y: number;
}

/** Position of an image in its stage: points per pixel, and its corner and size in points. */
export interface Fit extends ImageArea {
  scale: number;
}

export function fitImage(picture: ImageDimensions, stage: ImageDimensions, margin: number): Fit {
  const free = Math.min(
    (stage.width - 2 * margin) / picture.width,
    (stage.height - 2 * margin) / picture.height,
  );
  const scale = Math.max(0.0001, free);
  const [width, height] = [picture.width * scale, picture.height * scale];
  return { scale, width, height, x: (stage.width - width) / 2, y: (stage.height - height) / 2 };
}

/** The image is moved by x and y, then scaled about its corner. */
export type Zoom = { zoom: number; x: number; y: number };

export const UNZOOMED: Zoom = { zoom: 1, x: 0, y: 0 };

const between = (least: number, value: number, most: number) => {
  'worklet';
  return Math.min(most, Math.max(least, value));
};

/** Keeps the image covering the area that it has unzoomed. */
export function clampZoomPosition({ zoom, x, y }: Zoom, fit: Fit): Zoom {
  'worklet';
  return {
    zoom,
    x: between(fit.width * (1 - zoom), x, 0),
    y: between(fit.height * (1 - zoom), y, 0),
  };
}

/** Zooms so that what was at `from` on the stage ends up at `to`. */
export function zoomBetweenPoints(start: Zoom, factor: number, from: Point, to: Point, fit: Fit): Zoom {
  'worklet';
  const zoom = between(1, start.zoom * factor, ZOOM_MAX);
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
export function toImage(place: Point, { zoom, x, y }: Zoom, fit: Fit, picture: ImageDimensions): Point {
  return {
    x: between(0, (place.x - fit.x - x) / zoom / fit.scale, picture.width),
    y: between(0, (place.y - fit.y - y) / zoom / fit.scale, picture.height),
  };
}

export type CropTarget = 'tl' | 'tr' | 'bl' | 'br' | 'move';

/** Returns what a touch grabs. Both arguments are in points of the image as displayed. */
export function cropTargetAt({ x, y }: Point, shown: ImageArea): CropTarget | null {
  const [right, bottom] = [shown.x + shown.width, shown.y + shown.height];
  const corners: [CropTarget, number, number][] = [
    ['tl', shown.x, shown.y],
    ['tr', right, shown.y],
    ['bl', shown.x, bottom],
    ['br', right, bottom],
  ];
  let nearest: CropTarget | null = null;
  let reach = CROP_HANDLE_REACH;
  for (const [corner, cornerX, cornerY] of corners) {
    const distance = Math.hypot(x - cornerX, y - cornerY);
    if (distance > reach) continue;
    [nearest, reach] = [corner, distance];
  }
  const isInside = x >= shown.x && x <= right && y >= shown.y && y <= bottom;
  return nearest ?? (isInside ? 'move' : null);
}

interface CropDrag {
  target: CropTarget;
  /** The area at the start of the drag. */
  start: ImageArea;
}

/** Returns the area after a drag by this many pixels. */
export function dragCrop({ target, start }: CropDrag, by: Point, picture: ImageDimensions, scale: number) {
  if (target === 'move') {
    return {
      ...start,
      x: between(0, start.x + by.x, picture.width - start.width),
      y: between(0, start.y + by.y, picture.height - start.height),
    };
  }
  const smallest = {
    width: Math.min(SMALLEST_CROP / scale, picture.width),
    height: Math.min(SMALLEST_CROP / scale, picture.height),
  };
  let [left, top, right, bottom] = [start.x, start.y, start.x + start.width, start.y + start.height];
  if (target === 'tl' || target === 'bl') left = between(0, left + by.x, right - smallest.width);
  else right = between(left + smallest.width, right + by.x, picture.width);
  if (target === 'tl' || target === 'tr') top = between(0, top + by.y, bottom - smallest.height);
  else bottom = between(top + smallest.height, bottom + by.y, picture.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}
