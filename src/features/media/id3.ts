import { bytesToBase64 } from '@/crypto/encoding';
import { isDrawable } from '@/model/image-info';

/** What the ID3 tag at the start of a song contains. */
export interface AudioTags {
  title: string | null;
  artist: string | null;
  /** A data URL. */
  cover: string | null;
}

export const TAG_HEADER_BYTES = 10;
const EXTENDED_HEADER_FLAG = 0x40;
const MAX_COVER_BYTES = 1_572_864;
/** Albums are sold with covers of 3000 by 3000 pixels. */
const MAX_COVER_PIXELS = 16_000_000;
/** Limit for a title: longer ones are meant to block whatever renders them. */
const MAX_TEXT_BYTES = 1000;

/** Reads a synchsafe integer: seven bits from each byte, so that it never looks like the start of audio. */
const readSynchsafeInt = (bytes: Uint8Array, offset: number) =>
  bytes.subarray(offset, offset + 4).reduce((value, byte) => value * 128 + (byte & 127), 0);

const readUint = (bytes: Uint8Array, offset: number, length: number) =>
  bytes.subarray(offset, offset + length).reduce((value, byte) => value * 256 + byte, 0);

const decodeLatin1 = (bytes: Uint8Array) => String.fromCharCode(...bytes);

/** Returns the length of the tag in bytes; 0 for a file without one. */
export function id3TagLength(start: Uint8Array): number {
  if (start.length < TAG_HEADER_BYTES || decodeLatin1(start.subarray(0, 3)) !== 'ID3') return 0;
  return TAG_HEADER_BYTES + readSynchsafeInt(start, 6);
}

interface FrameLayout {
  idLength: number;
  headerLength: number;
  readSize(bytes: Uint8Array, offset: number): number;
  /** Returns the size of what precedes the first frame, if the tag's header announces it. */
  readExtendedHeaderSize(bytes: Uint8Array): number;
}

/** By the tag's version. */
const FRAME_LAYOUTS: Record<number, FrameLayout> = {
  2: {
    idLength: 3,
    headerLength: 6,
    readSize: (bytes, offset) => readUint(bytes, offset + 3, 3),
    readExtendedHeaderSize: () => 0,
  },
  3: {
    idLength: 4,
    headerLength: 10,
    readSize: (bytes, offset) => readUint(bytes, offset + 4, 4),
    readExtendedHeaderSize: (bytes) => 4 + readUint(bytes, 10, 4), // the size excludes its own four bytes
  },
  4: {
    idLength: 4,
    headerLength: 10,
    readSize: (bytes, offset) => readSynchsafeInt(bytes, offset + 4),
    readExtendedHeaderSize: (bytes) => readSynchsafeInt(bytes, 10),
  },
};

interface Frame {
  id: string;
  data: Uint8Array;
}

/** Stops at padding and at damaged data. */
function* readFrames(bytes: Uint8Array, layout: FrameLayout): Generator<Frame> {
  const end = Math.min(id3TagLength(bytes), bytes.length);
  const hasExtendedHeader = (bytes[5]! & EXTENDED_HEADER_FLAG) !== 0 && bytes.length >= TAG_HEADER_BYTES + 4;
  let offset = TAG_HEADER_BYTES + (hasExtendedHeader ? layout.readExtendedHeaderSize(bytes) : 0);
  while (offset + layout.headerLength <= end) {
    const id = decodeLatin1(bytes.subarray(offset, offset + layout.idLength));
    const dataOffset = offset + layout.headerLength;
    const size = layout.readSize(bytes, offset);
    if (!/^[A-Z0-9]+$/.test(id) || size === 0 || dataOffset + size > bytes.length) return;
    offset = dataOffset + size;
    yield { id, data: bytes.subarray(dataOffset, offset) };
  }
}

const TEXT_FRAMES: Record<string, 'title' | 'artist'> = {
  TIT2: 'title',
  TT2: 'title',
  TPE1: 'artist',
  TP1: 'artist',
};

/** Returns null if the bytes do not start with a tag of a known version. */
export function parseId3(bytes: Uint8Array): AudioTags | null {
  const layout = id3TagLength(bytes) > 0 && FRAME_LAYOUTS[bytes[3]!];
  if (!layout) return null;
  const tags: AudioTags = { title: null, artist: null, cover: null };
  for (const { id, data } of readFrames(bytes, layout)) {
    const field = TEXT_FRAMES[id];
    if (field) tags[field] = readText(data[0]!, data.subarray(1, 1 + MAX_TEXT_BYTES)) || tags[field];
    const isCover = id === 'APIC' || id === 'PIC';
    if (!isCover || tags.cover || data.length > MAX_COVER_BYTES) continue;
    const coverHeader = id === 'PIC' ? readOldCoverHeader(data) : readCoverHeader(data);
    if (!coverHeader) break; // damaged
    tags.cover = readCover(data, coverHeader);
  }
  return tags;
}

// Covers

interface CoverHeader {
  type: string;
  /** Offset of the description, which precedes the image itself. */
  descriptionOffset: number;
}

const readOldCoverHeader = (data: Uint8Array): CoverHeader => ({
  type: decodeLatin1(data.subarray(1, 4)).toLowerCase(),
  descriptionOffset: 5,
});

function readCoverHeader(data: Uint8Array): CoverHeader | null {
  const end = data.indexOf(0, 1);
  return end < 0
    ? null
    : { type: decodeLatin1(data.subarray(1, end)).toLowerCase(), descriptionOffset: end + 2 };
}

function readCover(data: Uint8Array, { type, descriptionOffset }: CoverHeader): string | null {
  const isUtf16 = data[0] === 1 || data[0] === 2;
  const characterBytes = isUtf16 ? 2 : 1;
  // Skips the description, which ends with a zero character.
  let end = descriptionOffset;
  while (end + characterBytes <= data.length && (data[end] !== 0 || data[end + characterBytes - 1] !== 0)) {
    end += characterBytes;
  }
  const image = data.subarray(end + characterBytes);
  if (!isDrawable(image, MAX_COVER_PIXELS)) return null;
  return `data:image/${type.includes('png') ? 'png' : 'jpeg'};base64,${bytesToBase64(image)}`;
}

// Texts

/** Matches only at the start of a run of zeros; otherwise a long title of zeros would take minutes. */
const ENDING_ZEROS = /(?<!\0)\0+$/;

function readText(encoding: number, bytes: Uint8Array): string {
  return decodeText(encoding, bytes)
    .replace(ENDING_ZEROS, '')
    .replace(/^\uFEFF/, '')
    .trim();
}

function decodeText(encoding: number, bytes: Uint8Array): string {
  if (encoding === 1) return decodeUtf16(bytes, bytes[0] === 0xfe && bytes[1] === 0xff);
  if (encoding === 2) return decodeUtf16(bytes, /* isBigEndian */ true);
  if (encoding === 3) return decodeUtf8(bytes);
  // Russian songs often do not declare their encoding.
  const isRussian = bytes.some((byte) => byte >= 0xc0);
  return Array.from(bytes, (byte) => (isRussian ? decodeWindows1251(byte) : String.fromCharCode(byte))).join(
    '',
  );
}

function decodeUtf16(bytes: Uint8Array, isBigEndian: boolean): string {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let text = '';
  for (let offset = 0; offset + 1 < bytes.length; offset += 2) {
    text += String.fromCharCode(view.getUint16(offset, !isBigEndian));
  }
  return text;
}

/** Also reads what old programs encoded wrongly, such as the two halves of an emoji separately. */
function decodeUtf8(bytes: Uint8Array): string {
  let text = '';
  for (let offset = 0; offset < bytes.length; ) {
    const leadByte = bytes[offset++]!;
    if (leadByte < 0xc0) {
      text += leadByte < 0x80 ? String.fromCharCode(leadByte) : '\uFFFD';
      continue;
    }
    const continuationBytes = leadByte >= 0xf0 ? 3 : leadByte >= 0xe0 ? 2 : 1;
    let codePoint = leadByte & (0x3f >> continuationBytes);
    for (let count = 0; count < continuationBytes; count++)
      codePoint = (codePoint << 6) | ((bytes[offset++] ?? 0) & 0x3f);
    text += String.fromCodePoint(codePoint);
  }
  return text;
}

/** Characters from 0x80 to 0xBF. From 0xC0 on, the Russian letters follow in the order of Unicode. */
const WINDOWS_1251 = 'ЂЃ‚ѓ„…†‡€‰Љ‹ЊЌЋЏђ‘’“”•–—\u0098™љ›њќћџ\u00A0ЎўЈ¤Ґ¦§Ё©Є«¬\u00AD®Ї°±Ііґµ¶·ё№є»јЅѕї';

function decodeWindows1251(byte: number): string {
  if (byte < 0x80) return String.fromCharCode(byte);
  return byte < 0xc0 ? WINDOWS_1251[byte - 0x80]! : String.fromCharCode(0x410 + byte - 0xc0);
}
