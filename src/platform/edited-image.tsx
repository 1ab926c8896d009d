import { Canvas, createPicture, Picture, useImage } from '@shopify/react-native-skia';
import type { EditedImageProps } from './edited-image-props';
import { paintOn } from './image-renderer';

/** Displays what `renderEditedImage` writes to a file. */
export function EditedImage({ image, layers, width, height, isCropped }: EditedImageProps) {
  const decodedImage = useImage(image.uri);
  const revealedImage = useImage(layers.revealed?.uri);
  const drawing = createPicture((canvas) => {
    if (!decodedImage) return;
    const stretch = [width / image.width, height / image.height] as const;
    const cover = Math.max(...stretch);
    const [scaleX, scaleY] = isCropped ? [cover, cover] : stretch;
    canvas.translate((width - image.width * scaleX) / 2, (height - image.height * scaleY) / 2);
    canvas.scale(scaleX, scaleY);
    paintOn(canvas, { image: decodedImage, revealedImage }, image, layers);
  });
  return (
    <Canvas style={{ width, height }}>
      <Picture picture={drawing} />
    </Canvas>
  );
}
