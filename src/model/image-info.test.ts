import { expect, test } from 'vitest';
import { createSolidWebp } from '../../tests/helpers/solid-image';
import { isDrawable, readImageInfo } from './image-info';

/** Strings are encoded by their characters, numbers as bytes. */
const bytes = (...parts: (string | number | number[])[]) =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === 'string' ? [...Buffer.from(part, 'latin1')] : part)),
  );
const bigEndian = (value: number, length: number) =>
  Array.from({ length }, (_, index) => Math.floor(value / 256 ** (length - 1 - index)) % 256);
const littleEndian = (value: number, length: number) => bigEndian(value, length).reverse();

const pngPart = (name: string, ...content: number[]) =>
  bytes(
    bigEndian(content.length * 4, 4),
    name,
    content.flatMap((value) => bigEndian(value, 4)),
    [0, 0, 0, 0],
  );
const png = (...parts: Uint8Array[]) => bytes('\x89PNG\r\n\x1a\n', ...parts.map((part) => [...part]));

const jpegPart = (marker: number, ...content: number[]) =>
  bytes(0xff, marker, bigEndian(content.length + 2, 2), content);
const jpegFrame = (marker: number, width: number, height: number) =>
  jpegPart(marker, 8, ...bigEndian(height, 2), ...bigEndian(width, 2), 1, 1, 17, 0);
const jpeg = (...parts: Uint8Array[]) => bytes(0xff, 0xd8, ...parts.map((part) => [...part]));

const gifFrame = (...sides: number[]) =>
  bytes(
    0x2c,
    sides.flatMap((side) => littleEndian(side, 2)),
    [0, 2, 1, 9, 0],
  );
const gif = (width: number, height: number, ...parts: Uint8Array[]) =>
  bytes(
    'GIF89a',
    littleEndian(width, 2),
    littleEndian(height, 2),
    [0x80, 0, 0],
    Array(6).fill(7),
    ...parts.map((part) => [...part]),
    0x3b,
  );

const webpPart = (name: string, ...content: (number[] | Uint8Array)[]) => {
  const joined = content.flatMap((piece) => [...piece]);
  return bytes(name, littleEndian(joined.length, 4), joined, joined.length % 2 ? [0] : []);
};
const webp = (...parts: Uint8Array[]) =>
  bytes('RIFF', littleEndian(0, 4), 'WEBP', ...parts.map((part) => [...part]));
const webpCanvas = (width: number, height: number) =>
  webpPart('VP8X', [2, 0, 0, 0], littleEndian(width - 1, 3), littleEndian(height - 1, 3));
const lossyWebpImage = (width: number, height: number) =>
  webpPart('VP8 ', [0, 0, 0, 0x9d, 1, 0x2a], littleEndian(width + 0x4000, 2), littleEndian(height, 2));
const webpFrame = (width: number, height: number, image: Uint8Array) =>
  webpPart(
    'ANMF',
    Array(6).fill(0),
    littleEndian(width - 1, 3),
    littleEndian(height - 1, 3),
    Array(4).fill(0),
    image,
  );

const LONG_METADATA = Array(5000).fill(0xff);
const smallWebp = createSolidWebp(20, 10);
const WEBP_HEADER_LENGTH = 12;

test.each<[string, Uint8Array, [string, number, number] | null]>([
  ['a PNG', png(pngPart('IHDR', 300, 70_000, 0)), ['png', 300, 70_000]],
  [
    'an animated PNG with a frame larger than its canvas',
    png(pngPart('IHDR', 20, 10, 0), pngPart('IDAT', 1), pngPart('fcTL', 0, 9000, 8000, 1, 2)),
    ['png', 9001, 8002],
  ],
  ['a JPEG', jpeg(jpegFrame(0xc0, 300, 200)), ['jpeg', 300, 200]],
  [
    'a JPEG with long camera metadata',
    jpeg(
      jpegPart(0xe1, ...LONG_METADATA),
      jpegPart(0xc4, 1),
      bytes(0xff, 0xff),
      jpegFrame(0xc2, 16_000, 12_000),
    ),
    ['jpeg', 16_000, 12_000],
  ],
  ['a JPEG whose image data precede its header', jpeg(jpegPart(0xda, 1), jpegFrame(0xc0, 3, 2)), null],
  [
    'a GIF',
    gif(300, 200, bytes(0x21, 0xf9, 4, [0xff, 0xff, 0xff, 0xff], 0), gifFrame(0, 0, 300, 200)),
    ['gif', 300, 200],
  ],
  [
    'a GIF with a frame larger than its canvas',
    gif(3, 2, gifFrame(0, 0, 3, 2), gifFrame(5, 0, 60_000, 9)),
    ['gif', 60_005, 9],
  ],
  ['a lossy WebP', webp(lossyWebpImage(300, 200)), ['webp', 300, 200]],
  ['a lossless WebP', createSolidWebp(16_384, 200), ['webp', 16_384, 200]],
  [
    'an extended WebP',
    webp(webpCanvas(300, 70_000), webpPart('ICCP', [1]), lossyWebpImage(300, 200)),
    ['webp', 300, 70_000],
  ],
  [
    'an animated WebP with a frame larger than its canvas',
    webp(
      webpCanvas(20, 10),
      webpFrame(20, 10, lossyWebpImage(20, 10)),
      webpFrame(20, 10, createSolidWebp(9000).subarray(WEBP_HEADER_LENGTH)),
    ),
    ['webp', 9000, 9000],
  ],
  ['an image without a height', jpeg(jpegFrame(0xc0, 300, 0)), null],
  ['a truncated header', png(pngPart('IHDR', 300, 200, 0)).subarray(0, 20), null],
  ['an SVG drawing', bytes('<svg width="9" height="9"/>'), null],
  ['nothing', bytes(), null],
])('the size of %s is read from bytes and from base64', (_, image, expected) => {
  const info = expected && { mime: `image/${expected[0]}`, width: expected[1], height: expected[2] };
  expect(readImageInfo(image)).toEqual(info);
  expect(readImageInfo(Buffer.from(image).toString('base64'))).toEqual(info);
});

test('an image is displayed only up to a number of pixels, and only if every decoder reads its base64 the same way', () => {
  expect([isDrawable(smallWebp, 200), isDrawable(smallWebp, 199)]).toEqual([true, false]);
  const photo = jpeg(jpegPart(0xe1, ...LONG_METADATA), jpegFrame(0xc0, 3, 2));
  const base64 = Buffer.from(photo).toString('base64');
  expect(isDrawable(base64, 6)).toBe(true);
  expect(isDrawable(`${base64.slice(0, 400)}\n${base64.slice(400)}`, 6)).toBe(false);
});
