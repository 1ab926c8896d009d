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
  turn: number;
}

type Place = (point: Point) => string;

function placeOf({ x, y, scale, turn }: Placement): Place {
  const angle = (turn * Math.PI) / 180;
  const cos = Math.cos(angle) * scale;
  const sin = Math.sin(angle) * scale;
  const short = (value: number) => String(Math.round(value * 10) / 10);
  return ([px, py]) => `${short(x + px * cos - py * sin)} ${short(y + px * sin + py * cos)}`;
}

/** How far a stroke widens to each side at its control points. */
const LINE_PRESSURE = 0.85;
const LEAF_PRESSURE = 2.6;

function stroke([from, pullFrom, pullTo, to]: BezierCurve, pressure: number, place: Place): string {
  const length = Math.hypot(to[0] - from[0], to[1] - from[1]) || 1;
  const side: Point = [(-(to[1] - from[1]) / length) * pressure, ((to[0] - from[0]) / length) * pressure];
  const beside = (point: Point, way: 1 | -1): string =>
    place([point[0] + way * side[0], point[1] + way * side[1]]);
  return (
    `M${place(from)}C${beside(pullFrom, 1)} ${beside(pullTo, 1)} ${place(to)}` +
    `C${beside(pullTo, -1)} ${beside(pullFrom, -1)} ${place(from)}Z`
  );
}

function outline(curves: readonly BezierCurve[], place: Place): string {
  const start = curves[0] ? place(curves[0][0]) : '0 0';
  return `M${start}${curves.map(([, a, b, to]) => `C${place(a)} ${place(b)} ${place(to)}`).join('')}Z`;
}

/** With this factor, four curves approximate a circle. */
const ROUND = 0.5523;

function dot(x: number, y: number, r: number, place: Place): string {
  const k = r * ROUND;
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
  return outline(points, place);
}

/** Returns the path of a motif on the tile. */
export function drawMotif(motif: Motif, placement: Placement): string {
  const place = placeOf(placement);
  return [
    ...(motif.lines ?? []).map((curve) => stroke(curve, LINE_PRESSURE, place)),
    ...(motif.leaves ?? []).map((curve) => stroke(curve, LEAF_PRESSURE, place)),
    ...(motif.shapes ?? []).map((curves) => outline(curves, place)),
    ...(motif.dots ?? []).map(([x, y, radius]) => dot(x, y, radius, place)),
  ].join('');
}
