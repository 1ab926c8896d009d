/**
 * A fictional town that covers the earth: every point has streets and an address. Everything is derived from
 * street numbers, so images drawn separately join at their edges.
 */
export interface Coordinates {
  latitude: number;
  longitude: number;
}
type Point = [x: number, y: number];

const EARTH_METRES = 40_075_016.7;
/** The map tiles end there. */
const MAX_LATITUDE = 85.05;
const BLOCK_METRES = 240;
const HOUSE_METRES = 40;
/** In metres, the sum of both waves in `getBend`. */
const MAX_BEND = 460;
/** In pixels. Streets closer together than this are left out. */
const MIN_STREET_GAP = 22;
/** In pixels. */
const LABEL_WIDTH = 140;
const STREET_NAMES =
  'Липовая Речная Садовая Мостовая Озёрная Полевая Кленовая Вокзальная Тихая Солнечная Лодочная Яблоневая Часовая Каменная Песчаная Ветряная Сосновая Зелёная Рыночная Школьная Лунная Хлебная Северная Парковая'.split(
    ' ',
  );

/** Converts coordinates to metres from the upper left corner of the square world map. */
export function toMetres({ latitude, longitude }: Coordinates): Point {
  const angle = (Math.max(-MAX_LATITUDE, Math.min(MAX_LATITUDE, latitude)) * Math.PI) / 180;
  const north = Math.log(Math.tan(Math.PI / 4 + angle / 2)) / Math.PI;
  return [((longitude + 180) / 360) * EARTH_METRES, ((1 - north) / 2) * EARTH_METRES];
}

/** Returns how far a street deviates from a straight line at a position along it, in metres. */
const getBend = (along: number) => 60 * Math.sin(along / 1700) + 400 * Math.sin(along / 9000);

function pseudoRandom(i: number, j: number) {
  const mixed = Math.imul(i ^ 0x5bd1, 0x27d4eb2d) ^ Math.imul(j ^ 0x1b87, 0x165667b1);
  return ((mixed ^ (mixed >>> 15)) >>> 0) / 2 ** 32;
}

function getStreetName(row: number) {
  return `${STREET_NAMES[Math.floor(pseudoRandom(row, 7) * STREET_NAMES.length)]} улица`;
}

export function getAddress(coordinates: Coordinates) {
  const [x, y] = toMetres(coordinates);
  const street = Math.round((y - getBend(x)) / BLOCK_METRES);
  return `${getStreetName(street)}, ${1 + (Math.floor(x / HOUSE_METRES) % 180)}`;
}

interface TownImage {
  /** The upper left corner, in metres. */
  corner: Point;
  pixelsPerMetre: number;
  width: number;
  height: number;
  /** 2 for images displayed at half their size. */
  lineScale?: number;
  marker?: Coordinates;
}

/** Returns the upper left corner and the scale of an image with `center` in its middle. */
export function getCornerAround(
  center: Coordinates,
  zoom: number,
  width: number,
  height: number,
): Pick<TownImage, 'corner' | 'pixelsPerMetre'> {
  const pixelsPerMetre = (256 * 2 ** zoom) / EARTH_METRES;
  const [x, y] = toMetres(center);
  return { corner: [x - width / 2 / pixelsPerMetre, y - height / 2 / pixelsPerMetre], pixelsPerMetre };
}

export function drawTown({ corner, pixelsPerMetre, width, height, lineScale = 1, marker }: TownImage) {
  /** Distance between two streets. On small scales, only every 5th, 25th… street is drawn. */
  let gapMetres = BLOCK_METRES;
  while (gapMetres * pixelsPerMetre < MIN_STREET_GAP) gapMetres *= 5;
  const gap = gapMetres * pixelsPerMetre;
  const showsHouses = gapMetres === BLOCK_METRES && gap > 40;
  const blocksPerLabel = Math.ceil((LABEL_WIDTH * lineScale) / gap);

  const toPixels = ([x, y]: Point): Point => [
    (x - corner[0]) * pixelsPerMetre,
    (y - corner[1]) * pixelsPerMetre,
  ];
  /**
   * Returns where a vertical and a horizontal street meet. Each bend depends on the other: this converges.
   */
  const getCrossing = (column: number, row: number) => {
    let [x, y] = [column * gapMetres, row * gapMetres];
    for (let step = 0; step < 4; step += 1) {
      [x, y] = [column * gapMetres + getBend(y), row * gapMetres + getBend(x)];
    }
    return toPixels([x, y]);
  };
  /** Returns the numbers of all streets that may cross the image in one direction. */
  const listStreets = (start: number, pixels: number) => {
    const first = Math.floor((start - MAX_BEND) / gapMetres) - 1;
    const count = Math.ceil((pixels / pixelsPerMetre + 2 * MAX_BEND) / gapMetres) + 3;
    return Array.from({ length: count }, (_, index) => first + index);
  };
  const [columns, rows] = [listStreets(corner[0], width), listStreets(corner[1], height)];
  const toPath = (points: Point[]) =>
    `M${points.map((point) => point.map((value) => value.toFixed(1)).join(' ')).join('L')}`;
  const isVisible = (points: Point[]) =>
    points.some(([x, y]) => x > -gap && y > -gap && x < width + gap && y < height + gap);

  const [parks, ponds, houses, streets, avenues]: string[][] = [[], [], [], [], []];
  const labels: string[] = [];
  for (const column of columns) {
    for (const row of rows) {
      const block = [
        getCrossing(column, row),
        getCrossing(column + 1, row),
        getCrossing(column + 1, row + 1),
        getCrossing(column, row + 1),
      ];
      if (!isVisible(block)) continue;
      const chance = pseudoRandom(column, row);
      if (chance < 0.05) ponds!.push(`${toPath(block)}Z`);
      else if (chance < 0.17) parks!.push(`${toPath(block)}Z`);
      else if (showsHouses)
        houses!.push(...createHouses(block, column, row).map((house) => `${toPath(house)}Z`));
      if (!showsHouses || (column + 2 * row) % blocksPerLabel !== 0) continue;
      const [from, to] = [block[0]!, block[1]!];
      const middle = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2 + 4 * lineScale].map((value) =>
        value.toFixed(1),
      );
      const slope = (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI;
      labels.push(
        `<text x="${middle[0]}" y="${middle[1]}" transform="rotate(${slope.toFixed(1)} ${middle[0]} ${middle[1]})">${getStreetName(row)}</text>`,
      );
    }
  }
  for (const column of columns) {
    (column % 5 === 0 ? avenues : streets)!.push(toPath(rows.map((row) => getCrossing(column, row))));
  }
  for (const row of rows) {
    (row % 5 === 0 ? avenues : streets)!.push(toPath(columns.map((column) => getCrossing(column, row))));
  }

  const streetWidth =
    (gapMetres === BLOCK_METRES ? Math.min(15, Math.max(1.2, gap / 12)) : 2) * Math.sqrt(lineScale);
  const fontSize = 11 * lineScale;
  const pin = marker && toPixels(toMetres(marker));
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
<path fill="#f2efe6" d="M0 0h${width}v${height}H0z"/>
<path fill="#cfe6bd" d="${parks!.join('')}"/><path fill="#a9d3ea" d="${ponds!.join('')}"/><path fill="#ddd6c8" d="${houses!.join('')}"/>
<g fill="none" stroke-linejoin="round"><path stroke="#fff" stroke-width="${streetWidth.toFixed(1)}" d="${streets!.join('')}"/>
<path stroke="#e9c77b" stroke-width="${(streetWidth * 1.5 + 1).toFixed(1)}" d="${avenues!.join('')}"/><path stroke="#fdebb5" stroke-width="${(streetWidth * 1.5 - 1).toFixed(1)}" d="${avenues!.join('')}"/></g>
<g font-family="system-ui,sans-serif" font-size="${fontSize}" text-anchor="middle" fill="#6a6457">${labels.join('')}</g>
${pin ? drawPin(pin, lineScale) + drawCaption(width, height, lineScale) : ''}</svg>`;
}

/** Returns up to four houses, each in its quarter of the block. */
function createHouses([topLeft, topRight, , bottomLeft]: Point[], column: number, row: number) {
  if (!topLeft || !topRight || !bottomLeft) return [];
  const pointAt = (right: number, down: number): Point => [
    topLeft[0] + (topRight[0] - topLeft[0]) * right + (bottomLeft[0] - topLeft[0]) * down,
    topLeft[1] + (topRight[1] - topLeft[1]) * right + (bottomLeft[1] - topLeft[1]) * down,
  ];
  return [0, 1, 2, 3].flatMap((quarter) => {
    const chance = pseudoRandom(column * 4 + quarter, row);
    if (chance < 0.2) return [];
    const [left, top] = [(quarter % 2) * 0.4 + 0.14, Math.floor(quarter / 2) * 0.4 + 0.14];
    const [right, bottom] = [
      left + 0.18 + chance * 0.12,
      top + 0.16 + pseudoRandom(row, column * 4 + quarter) * 0.14,
    ];
    return [[pointAt(left, top), pointAt(right, top), pointAt(right, bottom), pointAt(left, bottom)]];
  });
}

function drawPin([x, y]: Point, scale: number) {
  return `<g transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) scale(${scale})"><path fill="#e53935" stroke="#fff" stroke-width="1.5" d="M0 0C-4-8-11-12-11-20a11 11 0 0 1 22 0C11-12 4-8 0 0z"/><circle cy="-20" r="4" fill="#fff"/></g>`;
}

function drawCaption(width: number, height: number, scale: number) {
  return `<text x="${width - 6 * scale}" y="${height - 6 * scale}" text-anchor="end" font-family="system-ui,sans-serif" font-size="${8 * scale}" fill="#6a6457" opacity=".7">Вымышленный город</text>`;
}
