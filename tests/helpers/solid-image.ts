/** Returns a valid WebP of a single colour: some 30 bytes, whatever size it declares. */
export function createSolidWebp(width: number, height = width): Buffer {
  const fields = [
    [width - 1, 14],
    [height - 1, 14],
    [0, 4], // opaque, version 0
    [0, 3], // no transforms, no colour cache, one group of prefix codes
    ...Array(5).fill([1, 4]), // each prefix code has one symbol, which takes no bits
  ] as [number, number][];
  const bits = fields.flatMap(([value, count]) =>
    Array.from({ length: count }, (_, bit) => (value >> bit) & 1),
  );
  const content = Buffer.alloc(8);
  content[0] = 0x2f;
  for (const [index, bit] of bits.entries()) content[1 + (index >> 3)]! |= bit << (index & 7);
  const header = Buffer.from('RIFF----WEBPVP8L----');
  header.writeUInt32LE(header.length - 8 + content.length, 4);
  header.writeUInt32LE(content.length, 16);
  return Buffer.concat([header, content]);
}

export const asDataUri = (image: Uint8Array) =>
  `data:image/webp;base64,${Buffer.from(image).toString('base64')}`;
