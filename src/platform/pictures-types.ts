export interface PictureWish {
  /** In pixels. The other side follows; without both the picture keeps its size. */
  width?: number;
  height?: number;
  /** Of the JPEG, from 0 to 1. */
  quality: number;
}

export interface PictureSize {
  width: number;
  height: number;
}

export interface Picture extends PictureSize {
  uri: string;
}

/** In whole pixels of the picture, and inside it. */
export interface PictureArea extends PictureSize {
  x: number;
  y: number;
}

/** The text of an SVG path and its width, in pixels of the picture. */
export interface PictureLine {
  path: string;
  width: number;
  color: string;
}

/**
 * Four rows for red, green, blue and alpha: a factor for each of the four and an offset. Colours go from 0 to 1, and
 * alpha stays as it is.
 */
export type ColorMatrix = readonly number[];

/** From the lowest layer to the highest. */
export interface Painting {
  matrix?: ColorMatrix;
  /** Another picture, stretched over the whole and seen only where the lines are. */
  revealed?: { uri: string; lines: PictureLine[] };
  lines?: PictureLine[];
}
