/** The screen and the saved file draw strokes from the same SVG paths, in pixels of the image. */
import type { EditState, EditStroke } from '@/model/types/media';
import type { ImageLayers, ImageStroke } from '@/platform/image-types';

type Point = EditStroke['points'][number];

/** Between the line of an arrow and each side of its head. */
const WING_ANGLE = Math.PI / 6;
/** Length of an arrow's head, as a multiple of the line's width. */
const HEAD_LENGTH_FACTOR = 2.2;
const MIN_HEAD_LENGTH = 10;

/** Rounded to thousandths, so that the text has no exponents. */
const formatPoint = (x: number, y: number) => `${Math.round(x * 1000) / 1000} ${Math.round(y * 1000) / 1000}`;

/** Smooths the line with curves through the midpoints between its points. */
export function strokePathD(points: readonly Point[]): string {
  const [first] = points;
  const last = points.at(-1);
  if (!first || !last) return '';
  // A very short line, which its round caps turn into a dot.
  if (points.length === 1) return `M${formatPoint(first.x, first.y)}L${formatPoint(first.x + 0.01, first.y)}`;
  const curves = points.slice(1, -1).map(({ x, y }, index) => {
    const nextPoint = points[index + 2]!;
    return `Q${formatPoint(x, y)} ${formatPoint((x + nextPoint.x) / 2, (y + nextPoint.y) / 2)}`;
  });
  return `M${formatPoint(first.x, first.y)}${curves.join('')}L${formatPoint(last.x, last.y)}`;
}

/** Returns a head that points along the last stretch of the line, even if its last points wobble. */
export function arrowHeadD(points: readonly Point[], width: number): string {
  const tip = points.at(-1);
  if (!tip || points.length < 2) return '';
  const length = Math.max(HEAD_LENGTH_FACTOR * width, MIN_HEAD_LENGTH);
  const isFar = ({ x, y }: Point) => Math.hypot(tip.x - x, tip.y - y) >= length;
  const base = points.slice(0, -1).findLast(isFar) ?? points[0]!;
  if (base.x === tip.x && base.y === tip.y) return '';
  const angle = Math.atan2(tip.y - base.y, tip.x - base.x);
  const wing = (rotation: number) =>
    formatPoint(tip.x - length * Math.cos(angle + rotation), tip.y - length * Math.sin(angle + rotation));
  return `M${wing(-WING_ANGLE)}L${formatPoint(tip.x, tip.y)}L${wing(WING_ANGLE)}`;
}

const lineCache = new WeakMap<EditStroke, ImageStroke[]>();

/** Cached, because strokes are immutable, and each new point under the finger re-renders all of them. */
function getStrokeLines(stroke: EditStroke): ImageStroke[] {
  const cached = lineCache.get(stroke);
  if (cached) return cached;
  const { tool, width, points } = stroke;
  const color = tool === 'blur' ? '#FFFFFF' : stroke.color;
  const paths = [strokePathD(points), tool === 'arrow' ? arrowHeadD(points, width) : ''];
  const lines = paths.filter(Boolean).map((path) => ({ path, width, color }));
  lineCache.set(stroke, lines);
  return lines;
}

/** Blur is below all lines, whatever was drawn first, and affects only the image. */
export function getImageLayers({ blurUri, strokes }: EditState, liveStroke?: EditStroke | null): ImageLayers {
  const allStrokes = liveStroke ? [...strokes, liveStroke] : strokes;
  const blurred = allStrokes.filter(({ tool }) => tool === 'blur').flatMap(getStrokeLines);
  return {
    ...(blurUri && blurred.length > 0 && { revealed: { uri: blurUri, lines: blurred } }),
    lines: allStrokes.filter(({ tool }) => tool !== 'blur').flatMap(getStrokeLines),
  };
}
