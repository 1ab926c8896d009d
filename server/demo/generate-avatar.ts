/** Generates avatars for the demo users and groups: a sky, a sun and hills, each in its own colours. */
import { crc32, deflateSync } from 'node:zlib';

type Colour = [red: number, green: number, blue: number];

/** The same seed gives the same image. */
export function generateAvatar(seed: number, size: number) {
  const hue = (seed * 137) % 360;
  const sky = [fromHsl(hue, 0.55, 0.78), fromHsl(hue + 35, 0.6, 0.6)] as const;
  const hills = [fromHsl(hue + 190, 0.3, 0.42), fromHsl(hue + 200, 0.35, 0.28)] as const;
  const sun = { x: 0.3 + ((seed * 29) % 40) / 100, y: 0.38, radius: 0.13 };
  const rowBytes = 1 + size * 3; // a filter byte, then the pixels
  const rows = Buffer.alloc(size * rowBytes);
  for (let row = 0; row < size; row += 1) {
    for (let column = 0; column < size; column += 1) {
      const x = column / size;
      const y = row / size;
      let colour: Colour = mix(sky[0], sky[1], y);
      if (Math.hypot(x - sun.x, y - sun.y) < sun.radius) colour = [255, 244, 214];
      if (y > 0.62 + 0.08 * Math.sin(x * 7 + seed)) colour = hills[0];
      if (y > 0.76 + 0.07 * Math.sin(x * 5 + seed * 2)) colour = hills[1];
      rows.set(colour, row * rowBytes + 1 + column * 3);
    }
  }
  return `data:image/png;base64,${encodePng(size, rows).toString('base64')}`;
}

function fromHsl(hue: number, saturation: number, lightness: number): Colour {
  const getChannel = (offset: number) => {
    const k = (offset + (((hue % 360) + 360) % 360) / 30) % 12;
    const amplitude = saturation * Math.min(lightness, 1 - lightness);
    return Math.round(255 * (lightness - amplitude * Math.max(-1, Math.min(k - 3, 9 - k, 1))));
  };
  return [getChannel(0), getChannel(8), getChannel(4)];
}

function mix(from: Colour, to: Colour, fraction: number): Colour {
  return from.map((value, index) => Math.round(value + (to[index]! - value) * fraction)) as Colour;
}

/** `rows` has a filter byte, always 0, before the pixels of each row. */
function encodePng(size: number, rows: Buffer) {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header.set([8, 2], 8); // 8 bits per channel, RGB
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    createChunk('IHDR', header),
    createChunk('IDAT', deflateSync(rows)),
    createChunk('IEND', Buffer.alloc(0)),
  ]);
}

function createChunk(name: string, data: Buffer) {
  const content = Buffer.concat([Buffer.from(name, 'latin1'), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(content));
  return Buffer.concat([length, content, checksum]);
}
