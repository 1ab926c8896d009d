import { Canvas, createPicture, Picture, useImage } from '@shopify/react-native-skia';
import type { EditedImageProps } from './edited-image-props';
import { paintOn } from './image-renderer';

/** Displays what `renderEditedImage` writes to a file. */
export function EditedImage({ picture, painting, width, height, fills }: EditedImageProps) {
  const image = useImage(picture.uri);
  const revealedImage = useImage(painting.revealed?.uri);
  const drawing = createPicture((canvas) => {
    if (!image) return;
    const scales = [width / picture.width, height / picture.height] as const;
    const [scaleX, scaleY] = fills ? [Math.max(...scales), Math.max(...scales)] : scales;
    canvas.translate((width - picture.width * scaleX) / 2, (height - picture.height * scaleY) / 2);
    canvas.scale(scaleX, scaleY);
    paintOn(canvas, { image, revealedImage }, picture, painting);
  });
  return (
    <Canvas style={{ width, height }}>
      <Picture picture={drawing} />
    </Canvas>
  );
}
