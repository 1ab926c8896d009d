/** Detects the actual format of uploaded stickers. */
import { crc32, inflateSync } from 'node:zlib';
import { type ImageInfo, MAX_AVATAR_PIXELS, readImageInfo } from '../../src/model/image-info.ts';

/** Samples per pixel by PNG colour type: grey, RGB, palette, grey with alpha, RGB with alpha. */
const PNG_CHANNELS: Record<number, number | undefined> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

/** Returns null for anything but a complete PNG or WebP that can be displayed. */
export function validateStickerImage(bytes: Buffer): ImageInfo | null {
  const image = readImageInfo(bytes);
  if (!image || image.width * image.height > MAX_AVATAR_PIXELS) return null;
  if (image.mime === 'image/webp') return bytes.readUInt32LE(4) + 8 <= bytes.length ? image : null;
  if (image.mime !== 'image/png') return null;
  try {
    return isCompletePng(bytes, image) ? image : null;
  } catch {
    return null; // truncated or cannot be decompressed
  }
}

function isCompletePng(bytes: Buffer, { width, height }: ImageInfo) {
  const chunks = new Map<string, Buffer[]>();
  // Each chunk consists of the length of its data, its type, the data and a checksum.
  for (let offset = 8; !chunks.has('IEND'); ) {
    const end = offset + 8 + bytes.readUInt32BE(offset);
    if (crc32(bytes.subarray(offset + 4, end)) !== bytes.readUInt32BE(end)) return false;
    const type = bytes.toString('latin1', offset + 4, offset + 8);
    chunks.set(type, [...(chunks.get(type) ?? []), bytes.subarray(offset + 8, end)]);
    offset = end + 4;
  }
  const header = chunks.get('IHDR')![0]!;
  const [bitsPerSample, colourType, isInterlaced] = [header[8]!, header[9]!, header[12] !== 0];
  const channels = PNG_CHANNELS[colourType];
  if (!channels) return false;
  const rowBytes = 1 + Math.ceil((width * channels * bitsPerSample) / 8); // a filter byte, then the pixels
  const size = rowBytes * height;
  const pixels = inflateSync(Buffer.concat(chunks.get('IDAT') ?? []), { maxOutputLength: size * 2 });
  return pixels.length === size || isInterlaced; // interlaced images have more filter bytes
}
