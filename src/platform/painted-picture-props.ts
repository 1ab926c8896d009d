import type { Painting, Picture } from './pictures-types';

export interface PaintedPictureProps {
  picture: Picture;
  painting: Painting;
  /** Of its box, in points. */
  width: number;
  height: number;
  /** Fills a box of another shape and is cut off at its edges. */
  fills?: boolean;
}
