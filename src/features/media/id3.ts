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
const MAX_PICTURE_BYTES = 1_572_864;
/** Albums are sold with covers of 3000 by 3000 pixels. */
const MOST_COVER_PIXELS = 16_000_000;
/** Limit for a title: longer ones are meant to block whatever renders them. */
const MAX_TEXT_BYTES = 1000;

/** Reads a synchsafe integer: seven bits from each byte, so that it never looks like the start of audio. */
const spacedNumber = (bytes: Uint8Array, at: number) =>
  bytes.subarray(at, at + 4).reduce((value, byte) => value * 128 + (byte & 127), 0);

const plainNumber = (bytes: Uint8Array, at: number, length: number) =>
  bytes.subarray(at, at + length).reduce((value, byte) => value * 256 + byte, 0);

const latin = (bytes: Uint8Array) => String.fromCharCode(...bytes);

/** Returns the length of the tag in bytes; 0 for a file without one. */
export function id3TagLength(start: Uint8Array): number {
  if (start.length < TAG_HEADER_BYTES || latin(start.subarray(0, 3)) !== 'ID3') return 0;
  return TAG_HEADER_BYTES + spacedNumber(start, 6);
}

interface FrameForm {
  idLength: number;
  headerLength: number;
  size(bytes: Uint8Array, at: number): number;
  /** Size of what is between the tag's header and its first frame, if the header announces it. */
  extension(bytes: Uint8Array): number;
}

/** By the tag's version. */
const FRAME_FORMS: Record<number, FrameForm> = {
  2: {
    idLength: 3,
    headerLength: 6,
    size: (bytes, at) => plainNumber(bytes, at + 3, 3),
    extension: () => 0,
  },
  3: {
    idLength: 4,
    headerLength: 10,
    size: (bytes, at) => plainNumber(bytes, at + 4, 4),
    extension: (bytes) => 4 + plainNumber(bytes, 10, 4),
  },
  4: {
    idLength: 4,
    headerLength: 10,
    size: (bytes, at) => spacedNumber(bytes, at + 4),
    extension: (bytes) => spacedNumber(bytes, 10),
  },
};

interface Frame {
  id: string;
  data: Uint8Array;
}

/** Stops at padding and at damaged data. */
function* framesOf(bytes: Uint8Array, form: FrameForm): Generator<Frame> {
  const end = Math.min(id3TagLength(bytes), bytes.length);
  const isExtended = (bytes[5]! & 0x40) !== 0 && bytes.length >= 14;
  let at = TAG_HEADER_BYTES + (isExtended ? form.extension(bytes) : 0);
  while (at + form.headerLength <= end) {
    const id = latin(bytes.subarray(at, at + form.idLength));
    const dataAt = at + form.headerLength;
    const size = form.size(bytes, at);
    if (!/^[A-Z0-9]+$/.test(id) || size === 0 || dataAt + size > bytes.length) return;
    at = dataAt + size;
    yield { id, data: bytes.subarray(dataAt, at) };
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
  const form = id3TagLength(bytes) > 0 && FRAME_FORMS[bytes[3]!];
  if (!form) return null;
  const tags: AudioTags = { title: null, artist: null, cover: null };
  for (const { id, data } of framesOf(bytes, form)) {
    const field = TEXT_FRAMES[id];
    if (field) tags[field] = textOf(data[0]!, data.subarray(1, 1 + MAX_TEXT_BYTES)) || tags[field];
    if ((id !== 'APIC' && id !== 'PIC') || tags.cover || data.length > MAX_PICTURE_BYTES) continue;
    const picture = id === 'PIC' ? oldPictureHead(data) : pictureHead(data);
    if (!picture) break; // damaged
    tags.cover = coverOf(data, picture);
  }
  return tags;
}

// Pictures

interface PictureHead {
  type: string;
  /** Offset of the description, which precedes the image itself. */
  descriptionAt: number;
}

const oldPictureHead = (data: Uint8Array): PictureHead => ({
  type: latin(data.subarray(1, 4)).toLowerCase(),
  descriptionAt: 5,
});

function pictureHead(data: Uint8Array): PictureHead | null {
  const end = data.indexOf(0, 1);
  return end < 0 ? null : { type: latin(data.subarray(1, end)).toLowerCase(), descriptionAt: end + 2 };
}

function coverOf(data: Uint8Array, { type, descriptionAt }: PictureHead): string | null {
  const letterBytes = data[0] === 1 || data[0] === 2 ? 2 : 1;
  let end = descriptionAt;
  while (end + letterBytes <= data.length && (data[end] !== 0 || data[end + letterBytes - 1] !== 0)) {
    end += letterBytes;
  }
  const picture = data.subarray(end + letterBytes);
  if (!isDrawable(picture, MOST_COVER_PIXELS)) return null;
  return `data:image/${type.includes('png') ? 'png' : 'jpeg'};base64,${bytesToBase64(picture)}`;
}

// Texts

/** Matches only at the start of a run of zeros; otherwise a long title of zeros would take minutes. */
const ENDING_ZEROS = /(?<!\0)\0+$/;

function textOf(encoding: number, bytes: Uint8Array): string {
  return decoded(encoding, bytes)
    .replace(ENDING_ZEROS, '')
    .replace(/^\uFEFF/, '')
    .trim();
}

function decoded(encoding: number, bytes: Uint8Array): string {
  if (encoding === 1) return utf16(bytes, bytes[0] === 0xfe && bytes[1] === 0xff);
  if (encoding === 2) return utf16(bytes, true);
  if (encoding === 3) return utf8(bytes);
  // Russian songs often do not declare their encoding.
  const isRussian = bytes.some((byte) => byte >= 0xc0);
  return Array.from(bytes, (byte) => (isRussian ? windows1251(byte) : String.fromCharCode(byte))).join('');
}

function utf16(bytes: Uint8Array, isBigEndian: boolean): string {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let text = '';
  for (let at = 0; at + 1 < bytes.length; at += 2) {
    text += String.fromCharCode(view.getUint16(at, !isBigEndian));
  }
  return text;
}

/** Also reads what old programs encoded wrongly, such as the two halves of an emoji separately. */
function utf8(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; ) {
    const lead = bytes[at++]!;
    if (lead < 0xc0) {
      text += lead < 0x80 ? String.fromCharCode(lead) : '\uFFFD';
      continue;
    }
    const more = lead >= 0xf0 ? 3 : lead >= 0xe0 ? 2 : 1;
    let letter = lead & (0x3f >> more);
    for (let count = 0; count < more; count++) letter = (letter << 6) | ((bytes[at++] ?? 0) & 0x3f);
    text += String.fromCodePoint(letter);
  }
  return text;
}

/** From 0x80 to 0xBF; the modern Russian letters follow in order. */
const WINDOWS_1251 = 'ЂЃ‚ѓ„…†‡€‰Љ‹ЊЌЋЏђ‘’“”•–—\u0098™љ›њќћџ\u00A0ЎўЈ¤Ґ¦§Ё©Є«¬\u00AD®Ї°±Ііґµ¶·ё№є»јЅѕї';

function windows1251(byte: number): string {
  if (byte < 0x80) return String.fromCharCode(byte);
  return byte < 0xc0 ? WINDOWS_1251[byte - 0x80]! : String.fromCharCode(0x410 + byte - 0xc0);
}
