import { expect, test } from 'vitest';
import { THUMBNAIL_STEP, tileAt, tilesAround } from './thumbnail-positions';

test.each([
  [3 * THUMBNAIL_STEP, 3],
  [3.5 * THUMBNAIL_STEP, 4],
  [-40, 0],
  [900 * THUMBNAIL_STEP, 499],
])('the tile at %d is %d', (offset, tile) => {
  expect(tileAt(offset, 500)).toBe(tile);
});

test.each([390, 1280])(
  'of 500 tiles, only those around a strip of %d points are rendered, including all in view',
  (width) => {
    for (let middle = 0; middle < 500; middle += 1) {
      const [first, last] = tilesAround(middle, width, 500);
      const inView = Math.ceil(width / THUMBNAIL_STEP / 2);
      expect(first).toBeLessThanOrEqual(Math.max(0, middle - inView));
      expect(last).toBeGreaterThanOrEqual(Math.min(499, middle + inView));
      expect(last - first).toBeLessThan(50);
    }
  },
);
