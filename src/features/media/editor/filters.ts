import type { ColorMatrix } from '@/platform/image-types';

export interface Filter {
  key: string;
  label: string;
  /** Omitted to leave the image as it is. */
  matrix?: ColorMatrix;
}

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
function mixed(rows: Rows, factors: number[], offsets: number[]): ColorMatrix {
  const colors = rows.flatMap((row) => [
    ...row.map((part, color) => part * factors[color]!),
    0,
    row.reduce((sum, part, color) => sum + part * offsets[color]!, 0),
  ]);
  return [...colors, 0, 0, 0, 1, 0];
}

const alike = (value: number) => [value, value, value];

export const FILTERS: readonly Filter[] = [
  { key: 'none', label: 'Нет' },
  { key: 'bright', label: 'Ярко', matrix: mixed(saturation(1.35), alike(1.08), alike(-0.01)) },
  { key: 'mono', label: 'Ч/Б', matrix: mixed(saturation(0), alike(1.1), alike(-0.05)) },
  { key: 'cold', label: 'Холод', matrix: mixed(saturation(0.85), [0.9, 1, 1.12], [0, 0.01, 0.04]) },
  { key: 'chrome', label: 'Хром', matrix: mixed(saturation(1.2), alike(1.2), alike(-0.1)) },
  { key: 'film', label: 'Плёнка', matrix: mixed(SEPIA, alike(0.88), alike(0.09)) },
];
