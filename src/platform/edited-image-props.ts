import type { ImageFile, ImageLayers } from './image-types';

export interface EditedImageProps {
  image: ImageFile;
  layers: ImageLayers;
  /** The size of its box, in points. */
  width: number;
  height: number;
  /** Fills a box of another shape by cropping the image instead of stretching it. */
  isCropped?: boolean;
}
