import { decodeSticker } from './decode-sticker';

export interface StillImage {
  /** Requested length in pixels; a small original may be shorter. */
  side: number;
  /** Missing for an animation. */
  bitmap?: ImageBitmap;
}

/** 16 MB: more than a hundred stickers of the panel, even on a high-density screen. */
const MAX_PIXELS = 4_000_000;

/** By URL, the most recently used last. Scrolling back to a sticker shows it immediately. */
const stills = new Map<string, StillImage>();

const countPixels = ({ bitmap }: StillImage) => (bitmap ? bitmap.width * bitmap.height : 0);

/** Returns the image if its longer side is at least as large as requested. */
export function getCachedStill(url: string, side: number): StillImage | undefined {
  const still = stills.get(url);
  if (!still || still.side < side) return undefined;
  stills.delete(url);
  stills.set(url, still);
  return still;
}

export async function loadStill(url: string, side: number): Promise<StillImage> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${url}: ${response.status}`);
  const { picture: bitmap } = await decodeSticker({ kind: 'picture', file: await response.blob(), side });
  // An animation has no still image at any size, so it is not loaded again for a larger one.
  const still = { side: bitmap ? side : Number.POSITIVE_INFINITY, bitmap };
  evict(url);
  stills.set(url, still);
  let pixels = [...stills.values()].reduce((sum, cached) => sum + countPixels(cached), 0);
  for (const [oldest, cached] of stills) {
    if (pixels <= MAX_PIXELS) break;
    pixels -= countPixels(cached);
    evict(oldest);
  }
  return still;
}

function evict(url: string) {
  stills.get(url)?.bitmap?.close();
  stills.delete(url);
}
