import jsQR from 'jsqr';
import { expect, test } from 'vitest';
import { getCardFrame } from './card-frame';
import { buildEmojiSeeds, projectEmoji } from './emoji-wallpaper';
import { layoutQrCard } from './qr-card';
import { createQrMatrix, modulesPath } from './qr-matrix';
import { findQrTheme } from './qr-themes';

const matrixWith = (...modules: [x: number, y: number][]) => {
  const count = 21;
  const dark = new Array<boolean>(count * count).fill(false);
  for (const [x, y] of modules) dark[y * count + x] = true;
  return { count, dark };
};

test('modules are rounded where they have no neighbour', () => {
  expect(modulesPath(matrixWith([10, 3]))).toBe(
    'M10.36 3H10.64A0.36 0.36 0 0 1 11 3.36V3.64A0.36 0.36 0 0 1 10.64 4H10.36A0.36 0.36 0 0 1 10 3.64V3.36A0.36 0.36 0 0 1 10.36 3Z',
  );
  const cross = matrixWith([10, 3], [9, 3], [11, 3], [10, 2], [10, 4]);
  expect(modulesPath(cross)).toContain('M10 3H11V4H10V3Z');
  expect(modulesPath(matrixWith([3, 3]))).toBe(''); // finder patterns are drawn separately
});

test('a scanner can read the text, also in Russian', () => {
  const text = 'https://example.com/@анна';
  const { count, dark } = createQrMatrix(text);
  const scale = 4;
  const side = (count + 8) * scale;
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255);
  dark.forEach((isDark, index) => {
    if (!isDark) return;
    const left = ((index % count) + 4) * scale;
    const top = (Math.floor(index / count) + 4) * scale;
    for (let y = top; y < top + scale; y += 1) {
      for (let x = left; x < left + scale; x += 1) pixels.fill(0, (y * side + x) * 4, (y * side + x) * 4 + 3);
    }
  });
  expect(jsQR(pixels, side, side)?.data).toBe(text);
});

test('long labels use a smaller font', () => {
  expect(layoutQrCard(300, 25, '@anna')).toMatchObject({ height: 360, quietZone: 30, codeSide: 240 });
  expect(layoutQrCard(300, 25, 'x'.repeat(15)).fontSize).toBeCloseTo(27);
  expect(layoutQrCard(300, 25, 'x'.repeat(20)).fontSize / 300).toBeCloseTo(0.0677, 4);
});

test.each([
  ['g3', '#5F6E8E'],
  ['h0', '#dc6a7d'],
  ['h41', '#dc6a8e'],
  ['h99', '#6a7ddc'], // unknown, so the default theme is used
])('theme %s has the top colour %s', (key, top) => {
  expect(findQrTheme(key).top).toBe(top);
});

test('the wallpaper fills the window however far it is dragged', () => {
  const seeds = buildEmojiSeeds(['🔥', '👻'], 360, 640);
  expect(seeds).toHaveLength(77);
  expect(buildEmojiSeeds([], 360, 640)).toEqual([]);
  expect(projectEmoji(250, 390, 0, 0, 360, 640)).toMatchObject({ x: 180, y: 320, scale: 1, opacity: 1 });
  for (const offset of [-5000, 123, 40_000]) {
    const projections = seeds.map(({ baseX, baseY }) =>
      projectEmoji(baseX, baseY, offset, -offset, 360, 640),
    );
    const maxDistanceFromCentre = Math.max(...projections.map(({ x }) => Math.abs(x - 180)));
    expect(maxDistanceFromCentre).toBeLessThanOrEqual(180 + 28);
    expect(projections.filter(({ opacity }) => opacity === 1).length).toBeGreaterThan(15);
  }
});

test('the card shrinks to make room for a panel', () => {
  const window = { width: 360, height: 640 };
  const insets = { top: 24, bottom: 0 };
  const rounded = (frame: object) => Object.values(frame).map((value) => Math.round(value * 100) / 100);
  expect(rounded(getCardFrame(window, insets, /* hasPanel */ false))).toEqual([46.8, 156.16, 266.4]);
  expect(rounded(getCardFrame(window, insets, /* hasPanel */ true))).toEqual([84.17, 96, 191.67]);
});
