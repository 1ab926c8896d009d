import {
  BlendMode,
  FilterMode,
  ImageFormat,
  MipmapMode,
  PaintStyle,
  type SkCanvas,
  type SkImage,
  Skia,
  type SkPaint,
  StrokeCap,
  StrokeJoin,
} from '@shopify/react-native-skia';
import type { ImageDimensions, ImageFile, ImageLayers, ImageStroke } from './image-types';

async function decode(uri: string): Promise<SkImage> {
  const image = Skia.Image.MakeImageFromEncoded(await Skia.Data.fromURI(uri));
  if (!image) throw new Error('not an image');
  return image;
}

function drawStretched(canvas: SkCanvas, image: SkImage, { width, height }: ImageDimensions, paint: SkPaint) {
  const whole = Skia.XYWHRect(0, 0, image.width(), image.height());
  const place = Skia.XYWHRect(0, 0, width, height);
  canvas.drawImageRectOptions(image, whole, place, FilterMode.Linear, MipmapMode.Linear, paint);
}

function drawLines(canvas: SkCanvas, lines: ImageStroke[]) {
  const paint = Skia.Paint();
  paint.setStyle(PaintStyle.Stroke);
  paint.setStrokeCap(StrokeCap.Round);
  paint.setStrokeJoin(StrokeJoin.Round);
  paint.setAntiAlias(true);
  for (const { path, width, color } of lines) {
    paint.setStrokeWidth(width);
    paint.setColor(Skia.Color(color));
    const line = Skia.Path.MakeFromSVGString(path);
    if (line) canvas.drawPath(line, paint);
  }
}

interface Decoded {
  image: SkImage;
  /** The image that becomes visible along the lines. */
  below?: SkImage | null;
}

/** Uses pixels of the image as units. */
export function paintOn(
  canvas: SkCanvas,
  { image, below }: Decoded,
  size: ImageDimensions,
  painting: ImageLayers,
) {
  const { matrix, revealed, lines = [] } = painting;
  const colors = Skia.Paint();
  if (matrix) colors.setColorFilter(Skia.ColorFilter.MakeMatrix([...matrix]));
  drawStretched(canvas, image, size, colors);
  if (revealed && below) {
    canvas.saveLayer();
    drawLines(canvas, revealed.lines);
    const inside = Skia.Paint();
    inside.setBlendMode(BlendMode.SrcIn);
    drawStretched(canvas, below, size, inside);
    canvas.restore();
  }
  drawLines(canvas, lines);
}

/** Returns a JPEG in base64. JPEG has no transparency: transparent areas would turn black otherwise. */
export async function paintOnWhite({ uri, width, height }: ImageFile, quality: number): Promise<string> {
  const surface = surfaceOf({ width, height });
  const canvas = surface.getCanvas();
  canvas.drawColor(Skia.Color('#FFFFFF'));
  canvas.drawImage(await decode(uri), 0, 0);
  surface.flush();
  return surface.makeImageSnapshot().encodeToBase64(ImageFormat.JPEG, Math.round(quality * 100));
}

function surfaceOf({ width, height }: ImageDimensions) {
  const surface = Skia.Surface.Make(width, height);
  if (!surface) throw new Error('not enough memory for the image');
  return surface;
}

/** Returns a PNG in base64. */
export async function paintAsBase64(picture: ImageFile, size: ImageDimensions, painting: ImageLayers) {
  const image = await decode(picture.uri);
  const below = painting.revealed && (await decode(painting.revealed.uri));
  const surface = surfaceOf(size);
  const canvas = surface.getCanvas();
  canvas.scale(size.width / picture.width, size.height / picture.height);
  paintOn(canvas, { image, below }, picture, painting);
  surface.flush();
  return surface.makeImageSnapshot().encodeToBase64(ImageFormat.PNG, 100);
}
