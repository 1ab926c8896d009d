import { drawMotif, type Motif } from './motif-path';
import { type Drawing, grain, MEADOW, NIGHT, spark } from './motifs';

/** One colour of a pattern. `fill` and `opacity` identify it, so no two layers may share both. */
export interface WallpaperPatternLayer {
  fill: string;
  opacity: number;
  fillRule: 'nonzero' | 'evenodd';
  /** The shapes as path data, in pattern units. */
  d: string;
}

/** A drawing that tiles seamlessly. */
export interface WallpaperPattern {
  width: number;
  height: number;
  layers: readonly WallpaperPatternLayer[];
}

type PlacedDrawing<Name> = readonly [name: Name, x: number, y: number, scale: number, rotation: number];
type Points = readonly (readonly [x: number, y: number])[];

const MEADOW_DRAWINGS: readonly PlacedDrawing<keyof typeof MEADOW>[] = [
  ['kestrel', 381, 18, 0.87, 30],
  ['kestrel', 170, 24, 0.77, -37],
  ['feather', 98, 49, 0.98, 41],
  ['wind', 27, 52, 0.97, 3],
  ['leaf', 449, 54, 1.09, 9],
  ['seed', 284, 61, 1.02, -12],
  ['wind', 210, 78, 1.13, 0],
  ['berries', 347, 82, 0.95, -16],
  ['berries', 133, 111, 1.11, 15],
  ['sprig', 414, 113, 1.08, -40],
  ['kestrel', 49, 122, 0.77, -35],
  ['kestrel', 260, 139, 0.83, 11],
  ['feather', 474, 151, 1.01, -43],
  ['leaf', 335, 156, 0.99, -9],
  ['feather', 187, 158, 1, 31],
  ['seed', 99, 181, 0.98, -12],
  ['wind', 402, 190, 1.06, 4],
  ['sprig', 282, 211, 1.06, 9],
  ['berries', 25, 212, 1.13, -20],
  ['wind', 191, 222, 0.98, 6],
  ['berries', 355, 246, 1.02, -18],
  ['leaf', 121, 247, 0.96, 59],
  ['kestrel', 444, 249, 0.72, -14],
  ['feather', 241, 271, 1.13, -16],
  ['wind', 50, 278, 0.92, 9],
  ['seed', 314, 301, 1.08, 22],
  ['seed', 169, 308, 1.13, 34],
  ['feather', 480, 318, 1.09, 8],
  ['leaf', 400, 318, 1.04, 32],
  ['sprig', 96, 331, 1.09, -22],
  ['berries', 250, 344, 1.06, 8],
  ['wind', 340, 368, 0.97, -7],
  ['kestrel', 188, 381, 0.87, 48],
  ['berries', 455, 386, 1.02, -3],
  ['kestrel', 41, 387, 0.78, 12],
  ['wind', 119, 400, 1.03, 6],
  ['sprig', 275, 411, 1.08, 3],
  ['sprig', 390, 415, 0.99, -32],
  ['seed', 197, 450, 1.07, 0],
  ['seed', 32, 463, 0.94, -2],
  ['feather', 331, 464, 1.08, 14],
  ['sprig', 106, 466, 0.93, 32],
  ['leaf', 448, 467, 1.06, -59],
  ['leaf', 259, 489, 1.08, -30],
];
const MEADOW_LIGHTS: Points = [
  [481, 97],
  [317, 22],
  [482, 427],
  [234, 187],
  [44, 331],
  [74, 229],
  [147, 197],
  [303, 112],
  [453, 200],
  [401, 64],
  [407, 366],
  [2, 10],
  [72, 8],
  [75, 424],
  [299, 256],
  [150, 445],
  [1, 267],
  [399, 265],
  [142, 348],
  [227, 411],
  [331, 204],
  [88, 95],
  [223, 33],
  [49, 170],
  [390, 462],
  [217, 310],
  [341, 416],
  [158, 70],
  [381, 149],
  [245, 446],
  [295, 357],
  [166, 261],
  [362, 293],
  [216, 125],
  [239, 222],
  [8, 358],
  [140, 155],
  [437, 345],
  [433, 425],
  [83, 372],
  [351, 326],
  [94, 285],
  [209, 2],
  [269, 304],
];

const NIGHT_DRAWINGS: readonly PlacedDrawing<keyof typeof NIGHT>[] = [
  ['stars', 127, 2, 1.04, 9],
  ['hills', 283, 29, 1.02, -2],
  ['cloud', 61, 41, 0.96, 3],
  ['comet', 205, 44, 1.04, 6],
  ['moon', 435, 46, 1.07, -11],
  ['stars', 359, 55, 1.09, -13],
  ['hills', 134, 80, 1, 2],
  ['moon', 254, 102, 1.07, 20],
  ['stars', 19, 110, 1.14, -46],
  ['kestrel', 324, 121, 0.86, 45],
  ['waves', 403, 132, 1, 3],
  ['cloud', 182, 137, 0.98, -2],
  ['waves', 87, 139, 1.12, 4],
  ['kestrel', 246, 178, 0.81, -35],
  ['moon', 23, 191, 0.98, -12],
  ['comet', 330, 194, 1.09, 14],
  ['stars', 137, 195, 0.94, 5],
  ['cloud', 406, 211, 0.96, 2],
  ['kestrel', 81, 243, 0.72, -51],
  ['hills', 192, 246, 1.03, -1],
  ['waves', 266, 248, 1.08, -5],
  ['stars', 338, 273, 1.13, -39],
  ['comet', 15, 276, 0.95, -13],
  ['waves', 403, 295, 1.13, 4],
  ['moon', 139, 296, 1.01, 22],
  ['moon', 262, 319, 1.09, 3],
  ['waves', 77, 335, 0.93, 1],
  ['comet', 198, 342, 0.96, -5],
  ['hills', 325, 356, 0.99, -3],
  ['stars', 9, 362, 1.06, -3],
  ['kestrel', 394, 375, 0.8, 4],
  ['cloud', 143, 388, 1.04, 0],
  ['waves', 254, 405, 1.13, -4],
  ['kestrel', 75, 419, 0.78, 8],
  ['comet', 318, 438, 1.04, 13],
  ['hills', 9, 444, 1.1, 2],
  ['kestrel', 199, 444, 0.76, -35],
  ['cloud', 389, 450, 1.05, 1],
];
const NIGHT_LIGHTS: Points = [
  [213, 294],
  [193, 189],
  [80, 192],
  [252, 457],
  [298, 78],
  [79, 88],
  [195, 393],
  [135, 245],
  [359, 155],
  [206, 93],
  [401, 82],
  [428, 254],
  [357, 318],
  [348, 5],
  [77, 467],
  [358, 412],
  [434, 404],
  [449, 150],
  [91, 289],
  [126, 341],
  [282, 145],
  [309, 310],
  [18, 18],
  [159, 37],
  [135, 139],
  [366, 234],
  [151, 434],
  [449, 317],
  [54, 379],
  [242, 360],
  [368, 101],
  [31, 319],
  [285, 205],
  [28, 403],
  [281, 368],
  [423, 341],
  [21, 64],
  [99, 382],
];

function paint<Name extends string>(
  drawings: Record<Name, Drawing>,
  placedDrawings: readonly PlacedDrawing<Name>[],
  layer: keyof Drawing,
): string {
  return placedDrawings
    .map(([name, x, y, scale, rotation]) => {
      const motif = drawings[name][layer];
      return motif ? drawMotif(motif, { x, y, scale, rotation }) : '';
    })
    .join('');
}

/** Draws small lights in the gaps, every third one a spark. */
function paintLights(points: Points): string {
  const motif = (index: number): Motif => (index % 3 === 0 ? spark : grain);
  return points.map(([x, y], index) => drawMotif(motif(index), { x, y, scale: 1, rotation: 0 })).join('');
}

export const WALLPAPER_PATTERNS: Record<1 | 2, WallpaperPattern> = {
  1: {
    width: 488,
    height: 491,
    layers: [
      { fill: '#123a56', opacity: 1, fillRule: 'evenodd', d: paint(MEADOW, MEADOW_DRAWINGS, 'ink') },
      { fill: '#2f6f98', opacity: 0.14, fillRule: 'nonzero', d: paint(MEADOW, MEADOW_DRAWINGS, 'wash') },
      { fill: '#3f7fa8', opacity: 0.45, fillRule: 'nonzero', d: paintLights(MEADOW_LIGHTS) },
    ],
  },
  2: {
    width: 456,
    height: 472,
    layers: [
      { fill: '#5a6cbb', opacity: 0.13, fillRule: 'nonzero', d: paint(NIGHT, NIGHT_DRAWINGS, 'wash') },
      { fill: '#40559b', opacity: 0.72, fillRule: 'nonzero', d: paint(NIGHT, NIGHT_DRAWINGS, 'ink') },
      { fill: '#8793d6', opacity: 0.42, fillRule: 'nonzero', d: paintLights(NIGHT_LIGHTS) },
    ],
  },
};
