import type { ImageArea, ImageDimensions, ImageEncodeOptions, ImageLayers, ImageStroke } from './image-types';

/** The steps of the image editor. */
export type ImageEditStep =
  | { type: 'crop'; area: ImageArea }
  | { type: 'rotate' }
  | { type: 'blur' }
  | {
      type: 'paint';
      sourceSize: ImageDimensions;
      size: ImageDimensions;
      layers: ImageLayers;
      revealed?: Blob;
    }
  | { type: 'encode'; area: ImageArea; outputs: ImageEncodeOptions[] };

export interface StepRequest {
  source: Blob;
  /** Identify the source and the result. Both stay decoded for the next step. */
  sourceKey: number;
  resultKey: number;
  step: ImageEditStep;
}

/** An image before and after a step, and the small blurred copy that goes through the same steps. */
const MAX_CACHED_IMAGES = 3;
/** A decoded image of 12 megapixels takes 48 MB. */
const CACHE_MS = 60_000;

const cache = new Map<number, ImageBitmap>();
let clearCacheTimer: ReturnType<typeof setTimeout> | undefined;

function addToCache(key: number, bitmap: ImageBitmap) {
  cache.delete(key);
  cache.set(key, bitmap);
  for (const [oldest, unused] of cache) {
    if (cache.size <= MAX_CACHED_IMAGES) break;
    cache.delete(oldest);
    unused.close();
  }
  clearTimeout(clearCacheTimer);
  clearCacheTimer = setTimeout(() => {
    for (const unused of cache.values()) unused.close();
    cache.clear();
  }, CACHE_MS);
  return bitmap;
}

function createCanvas({ width, height }: ImageDimensions) {
  const canvas = new OffscreenCanvas(width, height);
  // Every step ends by reading all pixels, which is slow from GPU memory.
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

/** For JPEGs: they have no transparency, and transparent areas would turn black. */
function createWhiteCanvas(size: ImageDimensions) {
  const { canvas, context } = createCanvas(size);
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, size.width, size.height);
  return { canvas, context };
}

function crop(bitmap: ImageBitmap, { x, y, width, height }: ImageArea) {
  const { canvas, context } = createCanvas({ width, height });
  context.drawImage(bitmap, -x, -y);
  return canvas;
}

/** Rotates by 90° to the left. */
function rotate(bitmap: ImageBitmap) {
  const { canvas, context } = createCanvas({ width: bitmap.height, height: bitmap.width });
  context.translate(0, bitmap.width);
  context.rotate(-Math.PI / 2);
  context.drawImage(bitmap, 0, 0);
  return canvas;
}

/** Scales the image down to a tiny copy and up again. */
function blur(bitmap: ImageBitmap) {
  let scaled: ImageBitmap | OffscreenCanvas = bitmap;
  for (const side of [28, 120, 640]) {
    const scale = side / Math.max(bitmap.width, bitmap.height);
    const { canvas, context } = createWhiteCanvas({
      width: Math.max(1, Math.round(bitmap.width * scale)),
      height: Math.max(1, Math.round(bitmap.height * scale)),
    });
    context.drawImage(scaled, 0, 0, canvas.width, canvas.height);
    scaled = canvas;
  }
  return scaled as OffscreenCanvas;
}

function drawLines(
  context: OffscreenCanvasRenderingContext2D,
  lines: ImageStroke[],
  pattern?: CanvasPattern | null,
) {
  context.lineCap = 'round';
  context.lineJoin = 'round';
  for (const { path, width, color } of lines) {
    context.strokeStyle = pattern ?? color;
    context.lineWidth = width;
    context.stroke(new Path2D(path));
  }
}

function recolor(
  context: OffscreenCanvasRenderingContext2D,
  { width, height }: ImageDimensions,
  matrix: readonly number[],
) {
  const image = context.getImageData(0, 0, width, height);
  const { data } = image;
  // `rg` is how much of green is added to red, and `r0` the offset of red.
  const [rr, rg, rb, , r0, gr, gg, gb, , g0, br, bg, bb, , b0] = matrix as number[] & { length: 20 };
  for (let offset = 0; offset < data.length; offset += 4) {
    const red = data[offset]!;
    const green = data[offset + 1]!;
    const blue = data[offset + 2]!;
    // The typed array rounds the values and clamps them to 0–255.
    data[offset] = rr! * red + rg! * green + rb! * blue + r0! * 255;
    data[offset + 1] = gr! * red + gg! * green + gb! * blue + g0! * 255;
    data[offset + 2] = br! * red + bg! * green + bb! * blue + b0! * 255;
  }
  context.putImageData(image, 0, 0);
}

type DrawStep = Extract<ImageEditStep, { type: 'crop' | 'rotate' | 'paint' }>;
type PaintStep = Extract<ImageEditStep, { type: 'paint' }>;

async function paint(bitmap: ImageBitmap, { sourceSize, size, layers, revealed }: PaintStep) {
  const { canvas, context } = createCanvas(size);
  context.drawImage(bitmap, 0, 0, size.width, size.height);
  if (layers.matrix) recolor(context, size, layers.matrix);
  context.scale(size.width / sourceSize.width, size.height / sourceSize.height);
  if (layers.revealed && revealed) {
    const revealedImage = await createImageBitmap(revealed);
    const pattern = context.createPattern(revealedImage, 'no-repeat');
    pattern?.setTransform({
      a: sourceSize.width / revealedImage.width,
      d: sourceSize.height / revealedImage.height,
    });
    drawLines(context, layers.revealed.lines, pattern);
    revealedImage.close();
  }
  drawLines(context, layers.lines ?? []);
  return canvas;
}

export async function toBase64(blob: Blob) {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

async function encodeAll(bitmap: ImageBitmap, area: ImageArea, outputs: ImageEncodeOptions[]) {
  const texts: string[] = [];
  for (const { width = area.width, height = area.height, quality } of outputs) {
    const { canvas, context } = createWhiteCanvas({ width, height });
    context.drawImage(bitmap, area.x, area.y, area.width, area.height, 0, 0, width, height);
    texts.push(await toBase64(await canvas.convertToBlob({ type: 'image/jpeg', quality })));
  }
  return texts;
}

async function draw(bitmap: ImageBitmap, step: DrawStep): Promise<OffscreenCanvas> {
  if (step.type === 'crop') return crop(bitmap, step.area);
  if (step.type === 'rotate') return rotate(bitmap);
  return paint(bitmap, step);
}

async function runStep({ source, sourceKey, resultKey, step }: StepRequest) {
  const bitmap = addToCache(sourceKey, cache.get(sourceKey) ?? (await createImageBitmap(source)));
  if (step.type === 'encode') return { texts: await encodeAll(bitmap, step.area, step.outputs) };
  if (step.type === 'blur') {
    const blurred = blur(bitmap);
    return { blob: await blurred.convertToBlob({ type: 'image/jpeg', quality: 0.8 }) };
  }
  const canvas = await draw(bitmap, step);
  const { width, height } = canvas;
  // An intermediate photo is only displayed, and the next step starts from its pixels. Encoding it as PNG
  // would take seconds.
  const isIntermediatePhoto = step.type !== 'paint' && source.type === 'image/jpeg';
  const blob = await canvas.convertToBlob({
    type: isIntermediatePhoto ? 'image/jpeg' : 'image/png',
    quality: 0.95,
  });
  addToCache(resultKey, canvas.transferToImageBitmap());
  return { blob, width, height };
}

let lastStep: Promise<unknown> = Promise.resolve();

/** Runs one step at a time, so that no image is released while it is in use. */
export function runImageEditStep(request: StepRequest) {
  const result = lastStep.then(() => runStep(request));
  lastStep = result.catch(() => {});
  return result;
}
