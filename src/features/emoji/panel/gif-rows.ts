import type { GifResult } from '@/model/types/stickers';

const TARGET_HEIGHT = 110;
/** GIFs outside these aspect ratios are cropped. */
const MIN_ASPECT_RATIO = 0.4;
const MAX_ASPECT_RATIO = 3;
/** Gap between GIFs, and below each row. */
export const GIF_GAP = 4;

export interface GifRow {
  items: GifResult[];
  /** One per GIF. */
  widths: number[];
  height: number;
}

const naturalWidth = ({ width, height }: GifResult) =>
  Math.min(MAX_ASPECT_RATIO, Math.max(MIN_ASPECT_RATIO, width / height)) * TARGET_HEIGHT;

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
    if (scale > 1) continue; // the row has space for another GIF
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
