import type { GifResult } from '@/model/types/stickers';

const TARGET_HEIGHT = 110;
/** Gap between GIFs, and below each row. */
export const GIF_GAP = 4;

export interface GifRow {
  items: GifResult[];
  /** One per GIF. */
  widths: number[];
  height: number;
}

const naturalWidth = ({ width, height }: GifResult) =>
  Math.min(3, Math.max(0.4, width / height)) * TARGET_HEIGHT;

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/**
 * Lays out rows that fill the width exactly, with each GIF in its own aspect ratio. The rest forms a shorter
 * last row.
 */
export function layoutRows(gifs: readonly GifResult[], width: number): GifRow[] {
  if (width <= 0) return [];
  const rows: GifRow[] = [];
  let items: GifResult[] = [];
  for (const gif of gifs) {
    items.push(gif);
    const naturalWidths = items.map(naturalWidth);
    const scale = (width - GIF_GAP * (items.length - 1)) / sum(naturalWidths);
    if (scale > 1) continue;
    rows.push({
      items,
      widths: naturalWidths.map((itemWidth) => itemWidth * scale),
      height: TARGET_HEIGHT * scale,
    });
    items = [];
  }
  if (items.length > 0) rows.push({ items, widths: items.map(naturalWidth), height: TARGET_HEIGHT });
  return rows;
}
