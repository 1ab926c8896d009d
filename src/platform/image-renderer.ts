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
  const source = Skia.XYWHRect(0, 0, image.width(), image.height());
  const target = Skia.XYWHRect(0, 0, width, height);
  canvas.drawImageRectOptions(image, source, target, FilterMode.Linear, MipmapMode.Linear, paint);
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

interface DecodedImages {
  image: SkImage;
  /** The image that becomes visible along the lines. */
  revealedImage?: SkImage | null;
}

/** Paints the image and its layers. One unit of the canvas is one pixel of the image. */
export function paintOn(
  canvas: SkCanvas,
  { image, revealedImage }: DecodedImages,
  size: ImageDimensions,
  layers: ImageLayers,
) {
  const { matrix, revealed, lines = [] } = layers;
  const colorPaint = Skia.Paint();
  if (matrix) colorPaint.setColorFilter(Skia.ColorFilter.MakeMatrix([...matrix]));
  drawStretched(canvas, image, size, colorPaint);
  if (revealed && revealedImage) {
    canvas.saveLayer();
    drawLines(canvas, revealed.lines);
    const maskPaint = Skia.Paint();
    maskPaint.setBlendMode(BlendMode.SrcIn);
    drawStretched(canvas, revealedImage, size, maskPaint);
    canvas.restore();
  }
  drawLines(canvas, lines);
}

/** Returns a JPEG in base64. JPEG has no transparency: transparent areas would turn black otherwise. */
export async function paintOnWhite({ uri, width, height }: ImageFile, quality: number): Promise<string> {
  const surface = createSurface({ width, height });
  const canvas = surface.getCanvas();
  canvas.drawColor(Skia.Color('#FFFFFF'));
  canvas.drawImage(await decode(uri), 0, 0);
  surface.flush();
  return surface.makeImageSnapshot().encodeToBase64(ImageFormat.JPEG, Math.round(quality * 100));
}

function createSurface({ width, height }: ImageDimensions) {
  const surface = Skia.Surface.Make(width, height);
  if (!surface) throw new Error('not enough memory for the image');
  return surface;
}

/** Returns a PNG in base64. */
export async function paintAsBase64(source: ImageFile, size: ImageDimensions, layers: ImageLayers) {
  const image = await decode(source.uri);
  const revealedImage = layers.revealed && (await decode(layers.revealed.uri));
  const surface = createSurface(size);
  const canvas = surface.getCanvas();
  canvas.scale(size.width / source.width, size.height / source.height);
  paintOn(canvas, { image, revealedImage }, source, layers);
  surface.flush();
  return surface.makeImageSnapshot().encodeToBase64(ImageFormat.PNG, 100);
}
