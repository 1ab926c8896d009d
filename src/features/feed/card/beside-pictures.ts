export const SIDE_IMAGE_SIZE = 84;
export const SIDE_GAP = 8;
export const TILE_STEP = SIDE_IMAGE_SIZE + SIDE_GAP;
/** Of the text, while its letters are not enlarged. */
export const LINE_HEIGHT = 21;
const MOST_TILES = 8;
/** What a line may stand lower than the last picture and still be beside it. */
const OVERHANG = 4;

export interface TextLine {
  /** How much of the text stands in it. */
  length: number;
  height: number;
}

export interface TextBesidePictures {
  tiles: number;
  columnHeight: number;
  /** Where the text goes on below the pictures, in the whole width; its length if it does not. */
  end: number;
}

/** An opened text takes as many pictures beside it as it is high. */
export function besidePictures(lines: readonly TextLine[], pictures: number): TextBesidePictures {
  const textHeight = lines.reduce((sum, { height }) => sum + height, 0);
  const wanted = Math.round((textHeight + SIDE_GAP) / TILE_STEP);
  const tiles = Math.max(1, Math.min(pictures, MOST_TILES, wanted));
  const columnHeight = tiles * TILE_STEP - SIDE_GAP;
  const fitting = Math.ceil((columnHeight + OVERHANG) / (lines[0]?.height ?? LINE_HEIGHT));
  const end = lines.slice(0, fitting).reduce((sum, { length }) => sum + length, 0);
  return { tiles, columnHeight, end };
}
