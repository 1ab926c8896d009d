import type { ColorMatrix } from '@/platform/image-types';

export interface Filter {
  key: string;
  label: string;
  /** Omitted to leave the image as it is. */
  matrix?: ColorMatrix;
}

/** The weights of red, green and blue in the new red, the new green and the new blue. */
type Rows = [number[], number[], number[]];

const saturation = (s: number): Rows => [
  [0.213 + 0.787 * s, 0.715 - 0.715 * s, 0.072 - 0.072 * s],
  [0.213 - 0.213 * s, 0.715 + 0.285 * s, 0.072 - 0.072 * s],
  [0.213 - 0.213 * s, 0.715 - 0.715 * s, 0.072 + 0.928 * s],
];

/** Sepia at 35%. */
const SEPIA: Rows = [
  [0.78755, 0.26915, 0.06615],
  [0.12215, 0.8901, 0.0588],
  [0.0952, 0.1869, 0.69585],
];

/** Scales and shifts each colour first, then mixes them by the rows. */
function createColorMatrix(rows: Rows, factors: number[], offsets: number[]): ColorMatrix {
  const colors = rows.flatMap((row) => [
    ...row.map((weight, color) => weight * factors[color]!),
    0,
    row.reduce((sum, weight, color) => sum + weight * offsets[color]!, 0),
  ]);
  return [...colors, 0, 0, 0, 1, 0];
}

const uniform = (value: number) => [value, value, value];

export const FILTERS: readonly Filter[] = [
  { key: 'none', label: 'Нет' },
  {
    key: 'bright',
    label: 'Ярко',
    matrix: createColorMatrix(saturation(1.35), uniform(1.08), uniform(-0.01)),
  },
  { key: 'mono', label: 'Ч/Б', matrix: createColorMatrix(saturation(0), uniform(1.1), uniform(-0.05)) },
  {
    key: 'cold',
    label: 'Холод',
    matrix: createColorMatrix(saturation(0.85), [0.9, 1, 1.12], [0, 0.01, 0.04]),
  },
  { key: 'chrome', label: 'Хром', matrix: createColorMatrix(saturation(1.2), uniform(1.2), uniform(-0.1)) },
  { key: 'film', label: 'Плёнка', matrix: createColorMatrix(SEPIA, uniform(0.88), uniform(0.09)) },
];
