import type { ImageFile } from '@/model/types/media';
import { EditedImage } from '@/platform/edited-image';
import type { ColorMatrix, ImageDimensions } from '@/platform/image-types';

interface FilteredImageProps {
  image: ImageFile;
  matrix?: ColorMatrix;
  box: ImageDimensions;
  /** Crops the image to its box. */
  slice?: boolean;
}

export function FilteredImage({ image, matrix, box, slice }: FilteredImageProps) {
  return (
    <EditedImage image={image} layers={{ matrix }} width={box.width} height={box.height} isCropped={slice} />
  );
}
