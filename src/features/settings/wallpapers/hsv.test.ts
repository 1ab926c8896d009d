import { expect, test } from 'vitest';
import { hexToHsv, hsvToHex, normalizeHex } from './hsv';

test.each([
  [' #ABC ', '#aabbcc'],
  ['636BEE', '#636bee'],
  ['#aBc123', '#abc123'],
  ['#12345', null],
  ['#abcd', null],
  ['#GGG', null],
])('%o is normalised to %s', (typed, hex) => {
  expect(normalizeHex(typed)).toBe(hex);
});

test.each([
  [0, 1, 1, '#ff0000'],
  [60, 1, 1, '#ffff00'],
  [120, 1, 1, '#00ff00'],
  [180, 1, 1, '#00ffff'],
  [240, 1, 1, '#0000ff'],
  [300, 1, 1, '#ff00ff'],
  [359.99, 1, 1, '#ff0000'],
  [360, 1, 1, '#ff0000'],
  [200, 0.5, 0.5, '#406a80'],
])('hue %d, saturation %d and value %d give %s', (h, s, v, hex) => {
  expect(hsvToHex({ h, s, v })).toBe(hex);
});

test('a colour is unchanged after conversion to HSV and back', () => {
  for (let number = 0; number <= 0xffffff; number += 40_961) {
    const hex = `#${number.toString(16).padStart(6, '0')}`;
    expect(hsvToHex(hexToHsv(hex))).toBe(hex);
  }
  expect(hexToHsv('#808080')).toMatchObject({ h: 0, s: 0 });
});
