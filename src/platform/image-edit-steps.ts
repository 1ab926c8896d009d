import type { ImageArea, ImageDimensions, ImageEncodeOptions, ImageLayers, ImageStroke } from './image-types';

/** The steps of the image editor. */
export type ImageEditStep =
  | { to: 'cut'; area: ImageArea }
  | { to: 'turn' }
  | { to: 'blur' }
  | { to: 'paint'; from: ImageDimensions; size: ImageDimensions; painting: ImageLayers; revealed?: Blob }
  | { to: 'encode'; area: ImageArea; wishes: ImageEncodeOptions[] };

export interface StepRequest {
  source: Blob;
  /** Identify the source and the result. Both stay decoded for the next step. */
  sourceKey: number;
  resultKey: number;
  step: ImageEditStep;
}

/** An image before and after a step, and the small blurred copy that goes through the same steps. */
const MOST_KEPT = 3;
/** A decoded image of 12 megapixels takes 48 MB. */
const KEPT_MS = 60_000;

const kept = new Map<number, ImageBitmap>();
let forgetting: ReturnType<typeof setTimeout> | undefined;

function keep(key: number, picture: ImageBitmap) {
  kept.delete(key);
  kept.set(key, picture);
  for (const [oldest, unused] of kept) {
    if (kept.size <= MOST_KEPT) break;
    kept.delete(oldest);
    unused.close();
  }
  clearTimeout(forgetting);
  forgetting = setTimeout(() => {
    for (const unused of kept.values()) unused.close();
    kept.clear();
  }, KEPT_MS);
  return picture;
}

function canvasOf({ width, height }: ImageDimensions, white = false) {
  const canvas = new OffscreenCanvas(width, height);
  // Every step ends by reading all pixels, which is slow from GPU memory.
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  if (white) {
    context.fillStyle = '#FFFFFF'; // JPEG has no transparency and would turn it black
    context.fillRect(0, 0, width, height);
  }
  return { canvas, context };
}

function cut(picture: ImageBitmap, { x, y, width, height }: ImageArea) {
  const { canvas, context } = canvasOf({ width, height });
  context.drawImage(picture, -x, -y);
  return canvas;
}

/** Rotates by 90° to the left. */
function turn(picture: ImageBitmap) {
  const { canvas, context } = canvasOf({ width: picture.height, height: picture.width });
  context.translate(0, picture.width);
  context.rotate(-Math.PI / 2);
  context.drawImage(picture, 0, 0);
  return canvas;
}

/** Scales the image down to a tiny copy and up again. */
function blur(picture: ImageBitmap) {
  let last: ImageBitmap | OffscreenCanvas = picture;
  for (const side of [28, 120, 640]) {
    const scale = side / Math.max(picture.width, picture.height);
    const { canvas, context } = canvasOf(
      {
        width: Math.max(1, Math.round(picture.width * scale)),
        height: Math.max(1, Math.round(picture.height * scale)),
      },
      true,
    );
    context.drawImage(last, 0, 0, canvas.width, canvas.height);
    last = canvas;
  }
  return last as OffscreenCanvas;
}

function drawLines(
  context: OffscreenCanvasRenderingContext2D,
  lines: ImageStroke[],
  filling?: CanvasPattern | null,
) {
  context.lineCap = 'round';
  context.lineJoin = 'round';
  for (const { path, width, color } of lines) {
    context.strokeStyle = filling ?? color;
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
  const [rr, rg, rb, , r0, gr, gg, gb, , g0, br, bg, bb, , b0] = matrix as number[] & { length: 20 };
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at]!;
    const green = data[at + 1]!;
    const blue = data[at + 2]!;
    // The typed array rounds the values and clamps them to 0–255.
    data[at] = rr! * red + rg! * green + rb! * blue + r0! * 255;
    data[at + 1] = gr! * red + gg! * green + gb! * blue + g0! * 255;
    data[at + 2] = br! * red + bg! * green + bb! * blue + b0! * 255;
  }
  context.putImageData(image, 0, 0);
}

type Painted = Extract<ImageEditStep, { to: 'paint' }>;

async function paint(picture: ImageBitmap, { from, size, painting, revealed }: Painted) {
  const { canvas, context } = canvasOf(size);
  context.drawImage(picture, 0, 0, size.width, size.height);
  if (painting.matrix) recolor(context, size, painting.matrix);
  context.scale(size.width / from.width, size.height / from.height);
  if (painting.revealed && revealed) {
    const below = await createImageBitmap(revealed);
    const filling = context.createPattern(below, 'no-repeat');
    filling?.setTransform({ a: from.width / below.width, d: from.height / below.height });
    drawLines(context, painting.revealed.lines, filling);
    below.close();
  }
  drawLines(context, painting.lines ?? []);
  return canvas;
}

export async function inBase64(blob: Blob) {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

async function encodeAll(picture: ImageBitmap, area: ImageArea, wishes: ImageEncodeOptions[]) {
  const texts: string[] = [];
  for (const { width = area.width, height = area.height, quality } of wishes) {
    const { canvas, context } = canvasOf({ width, height }, true);
    context.drawImage(picture, area.x, area.y, area.width, area.height, 0, 0, width, height);
    texts.push(await inBase64(await canvas.convertToBlob({ type: 'image/jpeg', quality })));
  }
  return texts;
}

async function take({ source, sourceKey, resultKey, step }: StepRequest) {
  const picture = keep(sourceKey, kept.get(sourceKey) ?? (await createImageBitmap(source)));
  if (step.to === 'encode') return { texts: await encodeAll(picture, step.area, step.wishes) };
  if (step.to === 'blur') {
    const blurred = blur(picture);
    return { blob: await blurred.convertToBlob({ type: 'image/jpeg', quality: 0.8 }) };
  }
  const canvas =
    step.to === 'cut'
      ? cut(picture, step.area)
      : step.to === 'turn'
        ? turn(picture)
        : await paint(picture, step);
  const { width, height } = canvas;
  // An intermediate photo is only displayed, and the next step starts from its pixels. Encoding it as PNG
  // would take seconds.
  const isOnItsWay = step.to !== 'paint' && source.type === 'image/jpeg';
  const blob = await canvas.convertToBlob({ type: isOnItsWay ? 'image/jpeg' : 'image/png', quality: 0.95 });
  keep(resultKey, canvas.transferToImageBitmap());
  return { blob, width, height };
}

let last: Promise<unknown> = Promise.resolve();

/** Runs one step at a time, so that no image is released while it is in use. */
export function runImageEditStep(request: StepRequest) {
  const result = last.then(() => take(request));
  last = result.catch(() => {});
  return result;
}
