export interface ImageEncodeOptions {
  /** In pixels. A missing side follows from the other. Without both, the image keeps its size. */
  width?: number;
  height?: number;
  /** The JPEG quality, from 0 to 1. */
  quality: number;
}

export interface ImageDimensions {
  width: number;
  height: number;
}

export interface ImageFile extends ImageDimensions {
  uri: string;
}

/** In whole pixels, within the image. */
export interface ImageArea extends ImageDimensions {
  x: number;
  y: number;
}

/** An SVG path and its width, in pixels of the image. */
export interface ImageStroke {
  path: string;
  width: number;
  color: string;
}

/**
 * Four rows for red, green, blue and alpha, each with a factor for all four and an offset. Colours range from
 * 0 to 1; alpha stays unchanged.
 */
export type ColorMatrix = readonly number[];

/** Layers from bottom to top. */
export interface ImageLayers {
  matrix?: ColorMatrix;
  /** Another image, stretched over the whole area and visible only along the lines. */
  revealed?: { uri: string; lines: ImageStroke[] };
  lines?: ImageStroke[];
}
