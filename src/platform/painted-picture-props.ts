import type { Painting, Picture } from './pictures-types';

export interface PaintedPictureProps {
  picture: Picture;
  painting: Painting;
  /** The size of its box, in points. */
  width: number;
  height: number;
  /** Fills a box of another shape and is cropped at its edges. */
  fills?: boolean;
}
