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
export function isDrawable(image: Uint8Array | string, maxPixels: number): boolean {
  const info = readImageInfo(image);
  return info !== null && info.width * info.height <= maxPixels;
}

/**
 * Returns null for unknown formats. The size of an animation contains all its frames, because some devices
 * allocate what each frame declares.
 */
export function readImageInfo(image: Uint8Array | string): ImageInfo | null {
  try {
    const bytes = typeof image === 'string' ? createBase64Reader(image) : createByteReader(image);
    const format = FORMATS.find(({ signature }) =>
      signature.every(([offset, name]) => readName(bytes, offset, name.length) === name),
    );
    if (!format) return null;
    let [width, height] = [0, 0];
    for (const [right, bottom] of format.areas(bytes)) {
      width = Math.max(width, right);
      height = Math.max(height, bottom);
    }
    return width > 0 && height > 0 ? { mime: format.mime, width, height } : null;
  } catch {
    return null; // not base64
  }
}

/** Reads zeros beyond the end: no decoder gets further in a truncated image either. */
interface ByteReader {
  length: number;
  at(position: number): number;
}

const createByteReader = (bytes: Uint8Array): ByteReader => ({
  length: bytes.length,
  at: (position) => bytes[position] ?? 0,
});

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const NOT_BASE64 = 64;
const SEXTETS = new Uint8Array(128).fill(NOT_BASE64);
for (let value = 0; value < 64; value += 1) SEXTETS[ALPHABET.charCodeAt(value)] = value;

/** Decodes only what is requested, because lists measure their images on every render. */
function createBase64Reader(text: string): ByteReader {
  let unpaddedLength = text.length;
  if (text.endsWith('==')) unpaddedLength -= 2;
  else if (text.endsWith('=')) unpaddedLength -= 1;
  let checkedLength = 0;
  const readSextet = (index: number) => {
    // Checks all characters up to here, not only those it reads: other decoders ignore blanks and line feeds,
    // so they would find other bytes at this position.
    for (; checkedLength <= index; checkedLength += 1) {
      const sextet = SEXTETS[text.charCodeAt(checkedLength)] ?? NOT_BASE64;
      if (sextet === NOT_BASE64) throw new Error('not base64');
    }
    return SEXTETS[text.charCodeAt(index)]!;
  };
  const length = Math.floor((unpaddedLength * 3) / 4);
  return {
    length,
    at(position) {
      if (position >= length) return 0;
      const index = Math.floor((position * 4) / 3);
      const shift = 2 * (position % 3) + 2;
      return ((readSextet(index) << shift) | (readSextet(index + 1) >> (6 - shift))) & 255;
    },
  };
}

/** The right and bottom edges of the canvas and of each frame. */
type Areas = Generator<[number, number]>;

interface ImageFormat {
  mime: ImageInfo['mime'];
  signature: [number, string][];
  areas(bytes: ByteReader): Areas;
}

const FORMATS: ImageFormat[] = [
  { mime: 'image/jpeg', signature: [[0, '\xff\xd8\xff']], areas: jpegAreas },
  {
    mime: 'image/png',
    signature: [
      [0, '\x89PNG\r\n\x1a\n'],
      [12, 'IHDR'],
    ],
    areas: pngAreas,
  },
  { mime: 'image/gif', signature: [[0, 'GIF8']], areas: gifAreas },
  {
    mime: 'image/webp',
    signature: [
      [0, 'RIFF'],
      [8, 'WEBP'],
    ],
    areas: webpAreas,
  },
];

/** The metadata before the image may be longer than the image itself. */
function* jpegAreas(bytes: ByteReader): Areas {
  for (let position = 2; position < bytes.length && bytes.at(position) === 0xff; ) {
    const marker = bytes.at(position + 1);
    if (marker === 0xff) {
      position += 1; // fill byte
      continue;
    }
    // The three exceptions are in the range of frame markers, but do not start a frame.
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) yield [readBigEndian(bytes, position + 7, 2), readBigEndian(bytes, position + 5, 2)];
    const isSkippable = marker >= 0xc0 && (marker < 0xd0 || marker > 0xda);
    if (isFrame || !isSkippable) return;
    position += 2 + readBigEndian(bytes, position + 2, 2);
  }
}

function* pngAreas(bytes: ByteReader): Areas {
  for (let position = 8; position < bytes.length; position += 12 + readBigEndian(bytes, position, 4)) {
    const name = readName(bytes, position + 4, 4);
    const fields = [8, 12, 16, 20].map((offset) => readBigEndian(bytes, position + offset, 4));
    if (name === 'IHDR') {
      const [width, height] = fields;
      yield [width!, height!];
    }
    if (name === 'fcTL') {
      const [_frameNumber, width, height, left] = fields;
      const top = readBigEndian(bytes, position + 24, 4);
      yield [left! + width!, top + height!];
    }
  }
}

const GIF_FRAME = 0x2c;
const GIF_EXTENSION = 0x21;

function* gifAreas(bytes: ByteReader): Areas {
  yield [readLittleEndian(bytes, 6, 2), readLittleEndian(bytes, 8, 2)];
  for (let position = 13 + getColorTableLength(bytes.at(10)); position < bytes.length; ) {
    const block = bytes.at(position);
    if (block === 0) {
      position += 1; // extra zero byte
      continue;
    }
    if (block !== GIF_FRAME && block !== GIF_EXTENSION) return;
    if (block === GIF_FRAME) {
      const [left, top, width, height] = [1, 3, 5, 7].map((offset) =>
        readLittleEndian(bytes, position + offset, 2),
      );
      yield [left! + width!, top! + height!];
      position += 11 + getColorTableLength(bytes.at(position + 9));
    } else position += 2;
    // The content follows in parts, each after its length. An empty part ends the block.
    while (bytes.at(position) > 0) position += 1 + bytes.at(position);
    position += 1;
  }
}

/** Returns the length in bytes of the colour table that follows, or 0 if the flags announce none. */
const getColorTableLength = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);

function* webpAreas(bytes: ByteReader): Areas {
  const readSide = (offset: number) => readLittleEndian(bytes, offset, 2) & 0x3fff;
  for (let position = 12; position < bytes.length; ) {
    const name = readName(bytes, position, 4);
    const content = position + 8;
    if (name === 'VP8X')
      yield [readLittleEndian(bytes, content + 4, 3) + 1, readLittleEndian(bytes, content + 7, 3) + 1];
    if (name === 'VP8 ') yield [readSide(content + 6), readSide(content + 8)];
    if (name === 'VP8L') {
      const sides = readLittleEndian(bytes, content + 1, 4);
      yield [(sides & 0x3fff) + 1, ((sides >>> 14) & 0x3fff) + 1];
    }
    if (name === 'ANMF') {
      const [left, top, width, height] = [0, 3, 6, 9].map((offset) =>
        readLittleEndian(bytes, content + offset, 3),
      );
      yield [2 * left! + width! + 1, 2 * top! + height! + 1];
      position = content + 16; // the frame's image is inside
    } else {
      const length = readLittleEndian(bytes, position + 4, 4);
      position = content + length + (length % 2);
    }
  }
}

function readBigEndian(bytes: ByteReader, offset: number, count: number): number {
  let number = 0;
  for (let index = 0; index < count; index += 1) number = number * 256 + bytes.at(offset + index);
  return number;
}

function readLittleEndian(bytes: ByteReader, offset: number, count: number): number {
  let number = 0;
  for (let index = count - 1; index >= 0; index -= 1) number = number * 256 + bytes.at(offset + index);
  return number;
}

const readName = (bytes: ByteReader, offset: number, length: number) =>
  String.fromCharCode(...Array.from({ length }, (_, index) => bytes.at(offset + index)));
