import { encodeQrCode } from '@/features/auth/qr-modules';

export interface QrMatrix {
  /** Modules per side. */
  count: number;
  /** Row by row. */
  dark: boolean[];
}

export function createQrMatrix(text: string): QrMatrix {
  const { side, dark } = encodeQrCode(text, /* withLogo */ true);
  const modules = new Array<boolean>(side * side).fill(false);
  for (const { x, y } of dark) modules[y * side + x] = true;
  return { count: side, dark: modules };
}

/** Modules per side of a finder pattern. */
const FINDER_SIZE = 7;

/** Returns the positions of the three finder patterns. */
export const finderPositions = (count: number): [x: number, y: number][] => [
  [0, 0],
  [count - FINDER_SIZE, 0],
  [0, count - FINDER_SIZE],
];

const CORNER_RADIUS = 0.36;

/** Returns all modules except the finder patterns as one path. Corners without a neighbour are rounded. */
export function modulesPath({ count, dark }: QrMatrix): string {
  const isFinder = (x: number, y: number) =>
    finderPositions(count).some(
      ([left, top]) => x >= left && x < left + FINDER_SIZE && y >= top && y < top + FINDER_SIZE,
    );
  const isDark = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < count && y < count && dark[y * count + x] === true && !isFinder(x, y);

  const parts: string[] = [];
  for (let y = 0; y < count; y += 1) {
    for (let x = 0; x < count; x += 1) {
      if (!isDark(x, y)) continue;
      const above = isDark(x, y - 1);
      const right = isDark(x + 1, y);
      const below = isDark(x, y + 1);
      const left = isDark(x - 1, y);
      const cornerRadius = (first: boolean, second: boolean) => (first || second ? 0 : CORNER_RADIUS);
      parts.push(
        roundedSquare(x, y, {
          topLeft: cornerRadius(above, left),
          topRight: cornerRadius(above, right),
          bottomRight: cornerRadius(below, right),
          bottomLeft: cornerRadius(below, left),
        }),
      );
    }
  }
  return parts.join('');
}

type Corners = Record<'topLeft' | 'topRight' | 'bottomRight' | 'bottomLeft', number>;

const formatNumber = (value: number) => String(Math.round(value * 100) / 100);

function roundedSquare(
  x: number,
  y: number,
  { topLeft, topRight, bottomRight, bottomLeft }: Corners,
): string {
  const arc = (radius: number, toX: number, toY: number) =>
    radius ? `A${radius} ${radius} 0 0 1 ${formatNumber(toX)} ${formatNumber(toY)}` : '';
  return [
    `M${formatNumber(x + topLeft)} ${y}`,
    `H${formatNumber(x + 1 - topRight)}`,
    arc(topRight, x + 1, y + topRight),
    `V${formatNumber(y + 1 - bottomRight)}`,
    arc(bottomRight, x + 1 - bottomRight, y + 1),
    `H${formatNumber(x + bottomLeft)}`,
    arc(bottomLeft, x, y + 1 - bottomLeft),
    `V${formatNumber(y + topLeft)}`,
    arc(topLeft, x + topLeft, y),
    'Z',
  ].join('');
}
