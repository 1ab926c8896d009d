import type { EditState, ImageFile } from '@/model/types/media';
import {
  blurImage,
  cropImage,
  getImageSize,
  openForEditing,
  renderEditedImage,
  rotateImage,
} from '@/platform/image-processing';
import type { ImageArea, ImageDimensions, ImageLayers } from '@/platform/image-types';
import { createDevLogger } from '@/tools/dev-logger';

const MAX_SIDE_PX = 2560;

const log = createDevLogger('image-editor');

/** Returns null if no blurred copy can be made; blurring then has no effect. */
export async function makeBlurSource(uri: string, width: number, height: number): Promise<string | null> {
  try {
    return await blurImage(uri, { width, height });
  } catch (error) {
    log('making a blurred copy failed', { error: String(error) });
    return null;
  }
}

export async function loadEditState(source: string): Promise<EditState> {
  const { uri, width, height } = await openForEditing(source);
  return { uri, width, height, blurUri: await makeBlurSource(uri, width, height), strokes: [] };
}

// Rotating and cropping also change the existing blurred copy, instead of making a new one: a copy of a small
// area would be less blurred, and reveal what the user has hidden.

/** Rotates the image by 90° to the left. */
export async function rotateEditState(state: EditState): Promise<EditState> {
  const blurUri = state.blurUri && (await rotateImage(state.blurUri)).uri;
  return {
    ...(await rotateImage(state.uri)),
    blurUri,
    strokes: state.strokes.map((stroke) => ({
      ...stroke,
      points: stroke.points.map(({ x, y }) => ({ x: y, y: state.width - x })),
    })),
  };
}

/** Rounds an area to whole pixels within the image, at least one. */
function roundToPixels(image: ImageDimensions, area: ImageArea): ImageArea {
  const x = Math.min(Math.max(0, Math.round(area.x)), image.width - 1);
  const y = Math.min(Math.max(0, Math.round(area.y)), image.height - 1);
  return {
    x,
    y,
    width: Math.max(1, Math.min(Math.round(area.width), image.width - x)),
    height: Math.max(1, Math.min(Math.round(area.height), image.height - y)),
  };
}

/** Cuts the same area out of the blurred copy, which is smaller than the image. */
async function cropBlurredCopy(uri: string, image: ImageDimensions, area: ImageArea): Promise<string> {
  const blurredSize = await getImageSize(uri);
  const scale = blurredSize.width / image.width;
  const scaledArea = {
    x: area.x * scale,
    y: area.y * scale,
    width: area.width * scale,
    height: area.height * scale,
  };
  return (await cropImage(uri, roundToPixels(blurredSize, scaledArea))).uri;
}

/** Returns the same state if nothing is cut off. Strokes continue outside the new image. */
export async function cropEditState(state: EditState, area: ImageArea): Promise<EditState> {
  const croppedArea = roundToPixels(state, area);
  if (croppedArea.width === state.width && croppedArea.height === state.height) return state;
  const blurUri = state.blurUri && (await cropBlurredCopy(state.blurUri, state, croppedArea));
  return {
    ...(await cropImage(state.uri, croppedArea)),
    blurUri,
    strokes: state.strokes.map((stroke) => ({
      ...stroke,
      points: stroke.points.map(({ x, y }) => ({ x: x - croppedArea.x, y: y - croppedArea.y })),
    })),
  };
}

/**
 * Saves the image with everything drawn on it as a PNG, scaled down to the largest size that chats display.
 */
export function saveEditedImage(image: ImageFile, layers: ImageLayers): Promise<ImageFile> {
  const scale = Math.min(1, MAX_SIDE_PX / Math.max(image.width, image.height));
  const toScale = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  return renderEditedImage(image, { width: toScale(image.width), height: toScale(image.height) }, layers);
}
