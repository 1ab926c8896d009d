import { expect, test } from 'vitest';
import { getImageHeight, getVideoHeight } from './media-sizes';
import { buildMosaic, getMosaicHeight } from './mosaic';

test.each([
  [{ width: 1000, height: 4000 }, 264],
  [{}, 165],
  [{ width: 0, height: 0 }, 165],
  [{ width: 440, height: 100 }, 50],
])('in a box 220 wide, an image of %o is %i high', (image, height) => {
  expect(getImageHeight(220, image)).toBeCloseTo(height);
});

test.each([
  [{ width: 1920, height: 1080 }, null, 135],
  [{ width: 1080, height: 1920 }, null, 288],
  [{}, 1, 240],
  [{ width: null, height: null }, null, 135],
])(
  'in a box 240 wide, a video of %o with a frame of the aspect ratio %s is %i high',
  (video, frameAspect, height) => {
    expect(getVideoHeight(240, video, frameAspect)).toBe(height);
  },
);

test.each([
  [2, [[148, 149]], [148]],
  [3, [[300], [148, 149]], [204, 133]],
  [
    5,
    [
      [148, 149],
      [98, 98, 98],
    ],
    [148, 98],
  ],
  [
    12,
    [
      [98, 98, 98],
      [72, 72, 72, 75],
      [98, 98, 98],
    ],
    [98, 72, 98],
  ],
])('a mosaic of %i images fills its width and shows at most ten', (count, widths, heights) => {
  const rows = buildMosaic(count, 300);
  expect(rows.map((row) => row.widths)).toEqual(widths);
  expect(rows.map((row) => row.height)).toEqual(heights);
  expect(rows.at(-1)!.start + rows.at(-1)!.count).toBe(Math.min(count, 10));
  expect(getMosaicHeight(rows)).toBe(heights.reduce((sum, height) => sum + height) + 3 * (rows.length - 1));
});
