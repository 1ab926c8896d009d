/** What a picture that somebody sent really is. */
import { crc32, inflateSync } from 'node:zlib';

export interface PictureKind {
  mime: 'image/png' | 'image/webp';
  width: number;
  height: number;
}

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const MAX_SIDE = 4096;
/** Values for each pixel by the kind of colour: grey, red-green-blue, palette, the first two with transparency. */
const PNG_CHANNELS: Record<number, number | undefined> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

/** null for everything but a whole PNG or WebP. */
export function recognizePicture(bytes: Buffer): PictureKind | null {
  try {
    const picture = bytes.subarray(0, 8).equals(PNG_SIGNATURE) ? readPng(bytes) : readWebp(bytes);
    return picture && picture.width > 0 && picture.height > 0 ? picture : null;
  } catch {
    return null; // it ends too early or does not unpack
  }
}

function readPng(bytes: Buffer): PictureKind | null {
  const parts = new Map<string, Buffer[]>();
  for (let at = 8; !parts.has('IEND'); ) {
    const end = at + 8 + bytes.readUInt32BE(at);
    if (crc32(bytes.subarray(at + 4, end)) !== bytes.readUInt32BE(end)) return null;
    const name = bytes.toString('latin1', at + 4, at + 8);
    parts.set(name, [...(parts.get(name) ?? []), bytes.subarray(at + 8, end)]);
    at = end + 4;
  }
  const [header] = parts.get('IHDR') ?? [];
  if (!header) return null;
  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)];
  const channels = PNG_CHANNELS[header[9]!];
  if (!channels || width > MAX_SIDE || height > MAX_SIDE) return null;
  const size = (Math.ceil((width * channels * header[8]!) / 8) + 1) * height;
  const isInterlaced = header[12] !== 0;
  const pixels = inflateSync(Buffer.concat(parts.get('IDAT') ?? []), { maxOutputLength: size * 2 });
  return pixels.length === size || isInterlaced ? { mime: 'image/png', width, height } : null;
}

function readWebp(bytes: Buffer): PictureKind | null {
  const isWhole = bytes.readUInt32LE(4) + 8 <= bytes.length;
  if (bytes.toString('latin1', 0, 4) !== 'RIFF' || bytes.toString('latin1', 8, 12) !== 'WEBP' || !isWhole)
    return null;
  const mime = 'image/webp';
  const kind = bytes.toString('latin1', 12, 16);
  if (kind === 'VP8X')
    return { mime, width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 };
  if (kind === 'VP8 ')
    return { mime, width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff };
  if (kind !== 'VP8L') return null;
  const sides = bytes.readUInt32LE(21);
  return { mime, width: (sides & 0x3fff) + 1, height: ((sides >>> 14) & 0x3fff) + 1 };
}
