import { decodeSticker } from './decode-sticker';

interface Still {
  /** Requested length in pixels; a small original may be shorter. */
  side: number;
  /** Missing for an animation. */
  picture?: ImageBitmap;
}

/** 16 MB: more than a hundred stickers of the panel, even on a high-density screen. */
const MOST_PIXELS = 4_000_000;

/** By URL, the most recently used last. Scrolling back to a sticker shows it immediately. */
const stills = new Map<string, Still>();

const pixelsOf = ({ picture }: Still) => (picture ? picture.width * picture.height : 0);

/** Returns the image if its longer side is at least as large as requested. */
export function getCachedStill(address: string, side: number): Still | undefined {
  const still = stills.get(address);
  if (!still || still.side < side) return undefined;
  stills.delete(address);
  stills.set(address, still);
  return still;
}

export async function loadStill(address: string, side: number): Promise<Still> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address}: ${response.status}`);
  const { picture } = await decodeSticker({ kind: 'picture', file: await response.blob(), side });
  const still = { side: picture ? side : Number.POSITIVE_INFINITY, picture };
  forget(address);
  stills.set(address, still);
  let pixels = [...stills.values()].reduce((sum, kept) => sum + pixelsOf(kept), 0);
  for (const [oldest, kept] of stills) {
    if (pixels <= MOST_PIXELS) break;
    pixels -= pixelsOf(kept);
    forget(oldest);
  }
  return still;
}

function forget(address: string) {
  stills.get(address)?.picture?.close();
  stills.delete(address);
}
