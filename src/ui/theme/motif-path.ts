/**
 * The wallpapers are drawn with one brush: a stroke is a thin shape that widens in the middle and tapers off
 * at its ends. Motifs are small drawings around the point (0, 0), about 40 units across.
 */
type Point = readonly [x: number, y: number];

/** A Bézier curve: start, two control points, end. */
export type BezierCurve = readonly [Point, Point, Point, Point];

export interface Motif {
  /** Fine lines. */
  lines?: readonly BezierCurve[];
  /** Short broad strokes: leaves, wings. */
  leaves?: readonly BezierCurve[];
  /** Closed outlines, each curve starting where the last one ended. */
  shapes?: readonly (readonly BezierCurve[])[];
  dots?: readonly (readonly [x: number, y: number, radius: number])[];
}

/** Position of a motif on the tile. */
export interface Placement {
  x: number;
  y: number;
  scale: number;
  /** Rotation in degrees, clockwise. */
  rotation: number;
}

type Transform = (point: Point) => string;

function createTransform({ x, y, scale, rotation }: Placement): Transform {
  const angle = (rotation * Math.PI) / 180;
  const cos = Math.cos(angle) * scale;
  const sin = Math.sin(angle) * scale;
  const format = (value: number) => String(Math.round(value * 10) / 10);
  return ([px, py]) => `${format(x + px * cos - py * sin)} ${format(y + px * sin + py * cos)}`;
}

/** How far a stroke widens to each side at its control points. */
const LINE_PRESSURE = 0.85;
const LEAF_PRESSURE = 2.6;

function stroke([from, pullFrom, pullTo, to]: BezierCurve, pressure: number, transform: Transform): string {
  const length = Math.hypot(to[0] - from[0], to[1] - from[1]) || 1;
  const normal: Point = [(-(to[1] - from[1]) / length) * pressure, ((to[0] - from[0]) / length) * pressure];
  const offsetPoint = (point: Point, direction: 1 | -1): string =>
    transform([point[0] + direction * normal[0], point[1] + direction * normal[1]]);
  return (
    `M${transform(from)}C${offsetPoint(pullFrom, 1)} ${offsetPoint(pullTo, 1)} ${transform(to)}` +
    `C${offsetPoint(pullTo, -1)} ${offsetPoint(pullFrom, -1)} ${transform(from)}Z`
  );
}

function outline(curves: readonly BezierCurve[], transform: Transform): string {
  const start = curves[0] ? transform(curves[0][0]) : '0 0';
  return `M${start}${curves.map(([, a, b, to]) => `C${transform(a)} ${transform(b)} ${transform(to)}`).join('')}Z`;
}

/** With this factor, four curves approximate a circle. */
const CIRCLE_FACTOR = 0.5523;

function dot(x: number, y: number, r: number, transform: Transform): string {
  const k = r * CIRCLE_FACTOR;
  const points: BezierCurve[] = [
    [
      [x, y - r],
      [x + k, y - r],
      [x + r, y - k],
      [x + r, y],
    ],
    [
      [x + r, y],
      [x + r, y + k],
      [x + k, y + r],
      [x, y + r],
    ],
    [
      [x, y + r],
      [x - k, y + r],
      [x - r, y + k],
      [x - r, y],
    ],
    [
      [x - r, y],
      [x - r, y - k],
      [x - k, y - r],
      [x, y - r],
    ],
  ];
  return outline(points, transform);
}

/** Returns the path of a motif on the tile. */
export function drawMotif(motif: Motif, placement: Placement): string {
  const transform = createTransform(placement);
  return [
    ...(motif.lines ?? []).map((curve) => stroke(curve, LINE_PRESSURE, transform)),
    ...(motif.leaves ?? []).map((curve) => stroke(curve, LEAF_PRESSURE, transform)),
    ...(motif.shapes ?? []).map((curves) => outline(curves, transform)),
    ...(motif.dots ?? []).map(([x, y, radius]) => dot(x, y, radius, transform)),
  ].join('');
}
