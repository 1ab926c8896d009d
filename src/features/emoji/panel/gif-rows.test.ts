import { expect, test } from 'vitest';
import type { GifResult } from '@/model/types/stickers';
import { layoutRows } from './gif-rows';

const gif = (width: number, height: number) => ({ width, height }) as GifResult;
const square = gif(200, 200);

test.each<[title: string, width: number, gifs: GifResult[], rows: [widths: number[], height: number][]]>([
  [
    'rows fill the width, the last one keeps its size',
    300,
    [square, square, square, square],
    [
      [[97.33, 97.33, 97.33], 97.33],
      [[110], 110],
    ],
  ],
  [
    'a row that is almost full is not stretched',
    360,
    [gif(480, 270), square, gif(100, 400)],
    [[[195.56, 110, 44], 110]],
  ],
  ['no GIF is wider than three times its height', 300, [gif(1000, 100)], [[[300], 100]]],
  ['no width, no rows', 0, [square], []],
])('%s', (_, width, gifs, expected) => {
  const rows = layoutRows(gifs, width);
  expect(rows.flatMap(({ items }) => items)).toEqual(width ? gifs : []);
  const rounded = (value: number) => Math.round(value * 100) / 100;
  expect(rows.map(({ widths, height }) => [widths.map(rounded), rounded(height)])).toEqual(expected);
});
