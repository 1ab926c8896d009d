/**
 * Dimensions of an image, read from its own bytes: a tiny file can claim more pixels than a device has
 * memory. Also used by the server.
 */
export interface ImageInfo {
  mime: 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp';
  width: number;
  height: number;
}

/** Maximum pixels of a preview embedded in a message. The app's own are 200 wide. */
export const MAX_PREVIEW_PIXELS = 500_000;
/** Maximum pixels of an avatar, the image of a group or space, or a sticker. The app's own are 800 wide. */
export const MAX_AVATAR_PIXELS = 4_000_000;

/** Maximum pixels of a photo sent as a file. Camera JPEGs may have more: phones decode them smaller. */
export const MAX_PHOTO_PIXELS = 50_000_000;

/** Accepts bytes or base64. Returns false for anything that is not an image, and for unknown formats. */
export function isDrawable(picture: Uint8Array | string, mostPixels: number): boolean {
  const sides = readImageInfo(picture);
  return sides !== null && sides.width * sides.height <= mostPixels;
}

/** For animations, the size that contains all frames: some devices allocate what each frame declares. */
export function readImageInfo(picture: Uint8Array | string): ImageInfo | null {
  try {
    const bytes = typeof picture === 'string' ? openBase64(picture) : openBytes(picture);
    const form = FORMS.find(({ begins }) =>
      begins.every(([at, name]) => nameAt(bytes, at, name.length) === name),
    );
    if (!form) return null;
    let [width, height] = [0, 0];
    for (const [right, bottom] of form.areas(bytes)) {
      width = Math.max(width, right);
      height = Math.max(height, bottom);
    }
    return width > 0 && height > 0 ? { mime: form.mime, width, height } : null;
  } catch {
    return null; // not base64
  }
}

/** Reads zeros beyond the end: no decoder gets further in a truncated image either. */
interface Bytes {
  length: number;
  at(place: number): number;
}

const openBytes = (bytes: Uint8Array): Bytes => ({
  length: bytes.length,
  at: (place) => bytes[place] ?? 0,
});

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const NOT_BASE64 = 64;
const SEXTETS = new Uint8Array(128).fill(NOT_BASE64);
for (let value = 0; value < 64; value += 1) SEXTETS[ALPHABET.charCodeAt(value)] = value;

/** Decodes only what is requested, because lists measure their images on every render. */
function openBase64(text: string): Bytes {
  const end = text.endsWith('==') ? text.length - 2 : text.endsWith('=') ? text.length - 1 : text.length;
  let checked = 0;
  const sextet = (index: number) => {
    // Other decoders skip blanks and line feeds, even in parts skipped here, and read a different image.
    for (; checked <= index; checked += 1) {
      if ((SEXTETS[text.charCodeAt(checked)] ?? NOT_BASE64) === NOT_BASE64) throw new Error('not base64');
    }
    return SEXTETS[text.charCodeAt(index)]!;
  };
  const length = Math.floor((end * 3) / 4);
  return {
    length,
    at(place) {
      if (place >= length) return 0;
      const index = Math.floor((place * 4) / 3);
      const shift = 2 * (place % 3) + 2;
      return ((sextet(index) << shift) | (sextet(index + 1) >> (6 - shift))) & 255;
    },
  };
}

/** Right and bottom edge of everything that is drawn. */
type Areas = Generator<[number, number]>;

interface Form {
  mime: ImageInfo['mime'];
  begins: [number, string][];
  areas(bytes: Bytes): Areas;
}

const FORMS: Form[] = [
  { mime: 'image/jpeg', begins: [[0, '\xff\xd8\xff']], areas: jpegAreas },
  {
    mime: 'image/png',
    begins: [
      [0, '\x89PNG\r\n\x1a\n'],
      [12, 'IHDR'],
    ],
    areas: pngAreas,
  },
  { mime: 'image/gif', begins: [[0, 'GIF8']], areas: gifAreas },
  {
    mime: 'image/webp',
    begins: [
      [0, 'RIFF'],
      [8, 'WEBP'],
    ],
    areas: webpAreas,
  },
];

/** The metadata before the image may be longer than the image itself. */
function* jpegAreas(bytes: Bytes): Areas {
  for (let at = 2; at < bytes.length && bytes.at(at) === 0xff; ) {
    const marker = bytes.at(at + 1);
    if (marker === 0xff) {
      at += 1; // fill byte
      continue;
    }
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) yield [big(bytes, at + 7, 2), big(bytes, at + 5, 2)];
    const hasLength = marker >= 0xc0 && (marker < 0xd0 || marker > 0xda);
    if (isFrame || !hasLength) return;
    at += 2 + big(bytes, at + 2, 2);
  }
}

function* pngAreas(bytes: Bytes): Areas {
  for (let at = 8; at < bytes.length; at += 12 + big(bytes, at, 4)) {
    const name = nameAt(bytes, at + 4, 4);
    const [first, second, third, fourth] = [8, 12, 16, 20].map((offset) => big(bytes, at + offset, 4));
    if (name === 'IHDR') yield [first!, second!];
    if (name === 'fcTL') yield [second! + fourth!, third! + big(bytes, at + 24, 4)]; // a frame
  }
}

const GIF_FRAME = 0x2c;
const GIF_EXTENSION = 0x21;

function* gifAreas(bytes: Bytes): Areas {
  yield [little(bytes, 6, 2), little(bytes, 8, 2)];
  for (let at = 13 + colorsLength(bytes.at(10)); at < bytes.length; ) {
    const block = bytes.at(at);
    if (block === 0) {
      at += 1; // extra zero byte
      continue;
    }
    if (block !== GIF_FRAME && block !== GIF_EXTENSION) return;
    if (block === GIF_FRAME) {
      const place = [1, 3, 5, 7].map((offset) => little(bytes, at + offset, 2));
      yield [place[0]! + place[2]!, place[1]! + place[3]!];
      at += 11 + colorsLength(bytes.at(at + 9));
    } else at += 2;
    while (bytes.at(at) > 0) at += 1 + bytes.at(at);
    at += 1;
  }
}

const colorsLength = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);

function* webpAreas(bytes: Bytes): Areas {
  const sideAt = (place: number) => little(bytes, place, 2) & 0x3fff;
  for (let at = 12; at < bytes.length; ) {
    const name = nameAt(bytes, at, 4);
    const content = at + 8;
    if (name === 'VP8X') yield [little(bytes, content + 4, 3) + 1, little(bytes, content + 7, 3) + 1];
    if (name === 'VP8 ') yield [sideAt(content + 6), sideAt(content + 8)];
    if (name === 'VP8L') {
      const sides = little(bytes, content + 1, 4);
      yield [(sides & 0x3fff) + 1, ((sides >>> 14) & 0x3fff) + 1];
    }
    if (name === 'ANMF') {
      const [left, top, width, height] = [0, 3, 6, 9].map((offset) => little(bytes, content + offset, 3));
      yield [2 * left! + width! + 1, 2 * top! + height! + 1];
      at = content + 16; // the frame's image is inside
    } else {
      const length = little(bytes, at + 4, 4);
      at = content + length + (length % 2);
    }
  }
}

function big(bytes: Bytes, place: number, count: number): number {
  let number = 0;
  for (let index = 0; index < count; index += 1) number = number * 256 + bytes.at(place + index);
  return number;
}

function little(bytes: Bytes, place: number, count: number): number {
  let number = 0;
  for (let index = count - 1; index >= 0; index -= 1) number = number * 256 + bytes.at(place + index);
  return number;
}

const nameAt = (bytes: Bytes, place: number, length: number) =>
  String.fromCharCode(...Array.from({ length }, (_, index) => bytes.at(place + index)));
