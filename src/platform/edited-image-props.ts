import type { ImageFile, ImageLayers } from './image-types';

export interface EditedImageProps {
  picture: ImageFile;
  painting: ImageLayers;
  /** The size of its box, in points. */
  width: number;
  height: number;
  /** Fills a box of another shape and is cropped at its edges. */
  fills?: boolean;
}
