export const SIDE_IMAGE_SIZE = 84;
/** Gap between two images. */
export const SIDE_GAP = 8;
/** Distance from the top of one image to the next. */
export const TILE_STEP = SIDE_IMAGE_SIZE + SIDE_GAP;
/** Line height of the text at the default font scale. */
export const LINE_HEIGHT = 21;
const MAX_TILES = 8;
/** Smallest distance between the images and the full-width text below them. */
const MIN_GAP_BELOW = 4;

export interface TextLine {
  /** Number of characters in the line. */
  length: number;
  height: number;
}

export interface SideImagesLayout {
  tileCount: number;
  columnHeight: number;
  /** Offset in the text: what follows it continues below the images, at full width. */
  splitOffset: number;
}

/** Fits as many images beside an expanded text as its height allows. */
export function layOutSideImages(lines: readonly TextLine[], imageCount: number): SideImagesLayout {
  const textHeight = lines.reduce((sum, { height }) => sum + height, 0);
  const maxTilesByHeight = Math.round((textHeight + SIDE_GAP) / TILE_STEP);
  const tileCount = Math.max(1, Math.min(imageCount, MAX_TILES, maxTilesByHeight));
  const columnHeight = tileCount * TILE_STEP - SIDE_GAP;
  const linesBeside = Math.ceil((columnHeight + MIN_GAP_BELOW) / (lines[0]?.height ?? LINE_HEIGHT));
  const splitOffset = lines.slice(0, linesBeside).reduce((sum, { length }) => sum + length, 0);
  return { tileCount, columnHeight, splitOffset };
}
