export interface HsvColor {
  /** Degrees, from 0 up to 360. */
  h: number;
  /** Saturation and value, from 0 to 1. */
  s: number;
  v: number;
}

/** Normalises a typed colour to six hex digits in lower case; returns null for anything else. */
export function normalizeHex(text: string): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text.trim())?.[1]?.toLowerCase();
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

export function hexToHsv(hex: string): HsvColor {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map(
    (start) => Number.parseInt(hex.slice(start, start + 2), 16) / 255,
  );
  const v = Math.max(r, g, b);
  const range = v - Math.min(r, g, b);
  if (range === 0) return { h: 0, s: 0, v };
  let hueSector = (r - g) / range + 4;
  if (v === r) hueSector = (g - b) / range;
  else if (v === g) hueSector = (b - r) / range + 2;
  return { h: (hueSector * 60 + 360) % 360, s: range / v, v };
}

export function hsvToHex({ h, s, v }: HsvColor): string {
  const chroma = v * s;
  const intermediate = chroma * (1 - Math.abs(((h / 60) % 2) - 1));
  const sectors = [
    [chroma, intermediate, 0],
    [intermediate, chroma, 0],
    [0, chroma, intermediate],
    [0, intermediate, chroma],
    [intermediate, 0, chroma],
    [chroma, 0, intermediate],
  ];
  const channels = sectors[Math.min(5, Math.floor(h / 60))]!;
  const digits = channels.map((channel) =>
    Math.round((channel + v - chroma) * 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}
