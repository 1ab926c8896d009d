/** Geometry of an image under its circular crop. Lengths are in window points. */
import type { ImageArea, ImageDimensions } from '@/platform/image-types';

const MAX_STAGE_SIZE = 520;
const MIN_STAGE_HEIGHT = 240;
/** Height of the title, the hint and the buttons around the stage. */
const CONTROLS_HEIGHT = 260;
const MARGIN = 40;

const MIN_ZOOM = 1;
const MAX_ZOOM = 5;

/** The box in which the image is moved and zoomed. The crop circle is at its centre. */
export interface CropStage extends ImageDimensions {
  /** Of the crop circle. */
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

export function getCropStage(window: ImageDimensions, image: ImageDimensions): CropStage {
  const width = Math.min(window.width, MAX_STAGE_SIZE);
  const height = Math.min(Math.max(window.height - CONTROLS_HEIGHT, MIN_STAGE_HEIGHT), MAX_STAGE_SIZE);
  const diameter = Math.min(width, height) - MARGIN;
  const scale = diameter / Math.min(image.width, image.height);
  return {
    width,
    height,
    diameter,
    baseWidth: image.width * scale,
    baseHeight: image.height * scale,
  };
}

/** Returns the nearest position in which the image fills the circle. */
export function clampCropTransform(
  { zoom: requestedZoom, x, y }: CropTransform,
  stage: CropStage,
): CropTransform {
  'worklet';
  const zoom = Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, requestedZoom));
  const maxX = Math.max(0, (stage.baseWidth * zoom - stage.diameter) / 2);
  const maxY = Math.max(0, (stage.baseHeight * zoom - stage.diameter) / 2);
  return {
    zoom,
    x: Math.min(maxX, Math.max(-maxX, x)),
    y: Math.min(maxY, Math.max(-maxY, y)),
  };
}

/** Returns the square around the circle, in whole pixels inside the image. */
export function getCropArea(
  { zoom, x, y }: CropTransform,
  { diameter, baseWidth }: CropStage,
  image: ImageDimensions,
): ImageArea {
  const scale = (baseWidth / image.width) * zoom;
  const side = Math.max(1, Math.round(diameter / scale));
  const getEdge = (length: number, shift: number) => {
    const start = Math.round(length / 2 - (shift + diameter / 2) / scale);
    return Math.max(0, Math.min(start, length - side));
  };
  return { x: getEdge(image.width, x), y: getEdge(image.height, y), width: side, height: side };
}
