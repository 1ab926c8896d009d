import type { PictureFile } from '@/model/types/media';
import { PaintedPicture } from '@/platform/painted-picture';
import type { ColorMatrix, PictureSize } from '@/platform/pictures-types';

interface FilteredImageProps {
  picture: PictureFile;
  matrix?: ColorMatrix;
  box: PictureSize;
  /** Crops the image to its box. */
  slice?: boolean;
}

export function FilteredImage({ picture, matrix, box, slice }: FilteredImageProps) {
  return (
    <PaintedPicture
      picture={picture}
      painting={{ matrix }}
      width={box.width}
      height={box.height}
      fills={slice}
    />
  );
}
