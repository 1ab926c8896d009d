import { expect, test } from 'vitest';
import { WALLPAPER_PATTERNS } from './wallpaper-patterns';
import { tilePositions } from './wallpaper-tiles';

test.each([
  [{ width: 411, height: 891 }, ['0 0', '0 500']],
  [{ width: 1001, height: 500 }, ['0 0', '500 0', '1000 0']],
  [{ width: 0, height: 891 }, []],
])('tiles cover %o', (area, corners) => {
  const tile = { width: 500, height: 500 };
  expect(tilePositions(area, tile).map(({ x, y }) => `${x} ${y}`)).toEqual(corners);
});

test('the patterns are paths that a vector library can read', () => {
  for (const { layers } of Object.values(WALLPAPER_PATTERNS)) {
    expect(new Set(layers.map(({ fill, opacity }) => `${fill} ${opacity}`)).size).toBe(layers.length);
    for (const { d } of layers) expect(d).toMatch(/^(M[-\d. ]+(C[-\d. ]+)+Z)+$/);
  }
});
