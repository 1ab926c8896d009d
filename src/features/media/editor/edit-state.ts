import type { EditState, PictureFile } from '@/model/types/media';
import { blurPicture, cutPicture, openForEditing, paintPicture, turnPicture } from '@/platform/pictures';
import type { Painting, PictureArea } from '@/platform/pictures-types';
import { createDevLogger } from '@/tools/dev-logger';

const LONGEST_SIDE = 2560;

const log = createDevLogger('image-editor');

/** Null when it cannot be made; the picture has no blur then. */
export async function makeBlurSource(uri: string, width: number, height: number): Promise<string | null> {
  try {
    return await blurPicture(uri, { width, height });
  } catch (error) {
    log('no blurred copy', { error: String(error) });
    return null;
  }
}

async function withBlur({ uri, width, height }: PictureFile, strokes: EditState['strokes']) {
  return { uri, width, height, blurUri: await makeBlurSource(uri, width, height), strokes };
}

export async function loadEditState(uri: string): Promise<EditState> {
  return withBlur(await openForEditing(uri), []);
}

/** A quarter to the left. */
export async function rotateEditState({ uri, width, strokes }: EditState): Promise<EditState> {
  return withBlur(
    await turnPicture(uri),
    strokes.map((stroke) => ({
      ...stroke,
      points: stroke.points.map(({ x, y }) => ({ x: y, y: width - x })),
    })),
  );
}

/** The same state when nothing is cut off. Strokes go on outside the new picture. */
export async function cropEditState(state: EditState, area: PictureArea): Promise<EditState> {
  const x = Math.max(0, Math.round(area.x));
  const y = Math.max(0, Math.round(area.y));
  const width = Math.max(1, Math.min(Math.round(area.width), state.width - x));
  const height = Math.max(1, Math.min(Math.round(area.height), state.height - y));
  if (x === 0 && y === 0 && width === state.width && height === state.height) return state;
  return withBlur(
    await cutPicture(state.uri, { x, y, width, height }),
    state.strokes.map((stroke) => ({
      ...stroke,
      points: stroke.points.map((point) => ({ x: point.x - x, y: point.y - y })),
    })),
  );
}

/** A PNG of the picture with what is painted on it, as large as it was up to what chats show. */
export function savePainted(picture: PictureFile, painting: Painting): Promise<PictureFile> {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height));
  const side = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  return paintPicture(picture, { width: side(picture.width), height: side(picture.height) }, painting);
}
