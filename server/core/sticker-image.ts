/** Detects the actual format of uploaded stickers. */
import { crc32, inflateSync } from 'node:zlib';
import { type ImageInfo, MAX_AVATAR_PIXELS, readImageInfo } from '../../src/model/image-info.ts';

/** Samples per pixel by PNG colour type: grey, RGB, palette, grey with alpha, RGB with alpha. */
const PNG_CHANNELS: Record<number, number | undefined> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

/** Returns null for anything but a complete PNG or WebP that can be displayed. */
export function validateStickerImage(bytes: Buffer): ImageInfo | null {
  const picture = readImageInfo(bytes);
  if (!picture || picture.width * picture.height > MAX_AVATAR_PIXELS) return null;
  if (picture.mime === 'image/webp') return bytes.readUInt32LE(4) + 8 <= bytes.length ? picture : null;
  if (picture.mime !== 'image/png') return null;
  try {
    return isWholePng(bytes, picture) ? picture : null;
  } catch {
    return null; // truncated or cannot be decompressed
  }
}

function isWholePng(bytes: Buffer, { width, height }: ImageInfo) {
  const parts = new Map<string, Buffer[]>();
  for (let at = 8; !parts.has('IEND'); ) {
    const end = at + 8 + bytes.readUInt32BE(at);
    if (crc32(bytes.subarray(at + 4, end)) !== bytes.readUInt32BE(end)) return false;
    const name = bytes.toString('latin1', at + 4, at + 8);
    parts.set(name, [...(parts.get(name) ?? []), bytes.subarray(at + 8, end)]);
    at = end + 4;
  }
  const [header] = parts.get('IHDR')!;
  const channels = PNG_CHANNELS[header![9]!];
  if (!channels) return false;
  const size = (Math.ceil((width * channels * header![8]!) / 8) + 1) * height;
  const isInterlaced = header![12] !== 0;
  const pixels = inflateSync(Buffer.concat(parts.get('IDAT') ?? []), { maxOutputLength: size * 2 });
  return pixels.length === size || isInterlaced;
}
