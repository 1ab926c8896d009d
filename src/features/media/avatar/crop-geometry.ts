import type { ImageArea, ImageDimensions } from '@/platform/image-types';

/** Geometry of an image under its circular crop. Lengths are in window points. */

const WIDEST_STAGE = 520;
const LOWEST_STAGE = 240;
/** Height of the title, the hint and the buttons around the stage. */
const ROOM_AROUND = 260;
const MARGIN = 40;

const MIN_ZOOM = 1;
const MAX_ZOOM = 5;

export interface CropStage extends ImageDimensions {
  diameter: number;
  /** Size of the image at zoom 1, where its shorter side spans the circle. */
  baseWidth: number;
  baseHeight: number;
}

export interface CropTransform {
  zoom: number;
  /** Offset from the centre of the stage to that of the image. */
  x: number;
  y: number;
}

export function cropStage(window: ImageDimensions, picture: ImageDimensions): CropStage {
  const width = Math.min(window.width, WIDEST_STAGE);
  const height = Math.min(Math.max(window.height - ROOM_AROUND, LOWEST_STAGE), WIDEST_STAGE);
  const diameter = Math.min(width, height) - MARGIN;
  const scale = diameter / Math.min(picture.width, picture.height);
  return {
    width,
    height,
    diameter,
    baseWidth: picture.width * scale,
    baseHeight: picture.height * scale,
  };
}

/** Returns the nearest position in which the image fills the circle. */
export function clampCropTransform({ zoom: wished, x, y }: CropTransform, stage: CropStage): CropTransform {
  'worklet';
  const zoom = Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, wished));
  const roomX = Math.max(0, (stage.baseWidth * zoom - stage.diameter) / 2);
  const roomY = Math.max(0, (stage.baseHeight * zoom - stage.diameter) / 2);
  return {
    zoom,
    x: Math.min(roomX, Math.max(0 - roomX, x)),
    y: Math.min(roomY, Math.max(0 - roomY, y)),
  };
}

/** Returns the square around the circle, in whole pixels inside the image. */
export function getCropArea(
  { zoom, x, y }: CropTransform,
  { diameter, baseWidth }: CropStage,
  picture: ImageDimensions,
): ImageArea {
  const scale = (baseWidth / picture.width) * zoom;
  const side = Math.max(1, Math.round(diameter / scale));
  const edge = (length: number, shift: number) => {
    const start = Math.round(length / 2 - (shift + diameter / 2) / scale);
    return Math.max(0, Math.min(start, length - side));
  };
  return { x: edge(picture.width, x), y: edge(picture.height, y), width: side, height: side };
}
