import { expect, test } from 'vitest';
import { formatBytes, formatShare, formatShortBytes } from './format-bytes';

const MIB = 1024 ** 2;
const GIB = 1024 ** 3;

test.each([
  [0, '0 КБ'],
  [512, '1 КБ'],
  [MIB - 1, '1024 КБ'],
  [MIB, '1,0 МБ'],
  [1.25 * MIB, '1,3 МБ'],
  [GIB - 1, '1024,0 МБ'],
  [GIB, '1,00 ГБ'],
  [1.5 * GIB, '1,50 ГБ'],
])('%d bytes are displayed as %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

test('shares and limits have short labels', () => {
  expect([formatShare(0, 0), formatShare(4, 1000), formatShare(995, 1000)]).toEqual(['', '<1%', '100%']);
  expect([null, GIB / 2, 16 * GIB].map(formatShortBytes)).toEqual(['∞', '512 МБ', '16 ГБ']);
});
