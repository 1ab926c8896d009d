import { openSticker } from './open-sticker';

interface Still {
  /** As many pixels as were asked for; a small original has fewer. */
  side: number;
  /** None where the picture moves. */
  picture?: ImageBitmap;
}

/** 16 MB: a hundred and more of the panel's, also on a fine screen. */
const MOST_PIXELS = 4_000_000;

/** By address, the last used at the end. Who comes back to a sticker has it at once. */
const stills = new Map<string, Still>();

const pixelsOf = ({ picture }: Still) => (picture ? picture.width * picture.height : 0);

/** The picture with its longer side at least as large as asked for. */
export function knownStill(address: string, side: number): Still | undefined {
  const still = stills.get(address);
  if (!still || still.side < side) return undefined;
  stills.delete(address);
  stills.set(address, still);
  return still;
}

export async function loadStill(address: string, side: number): Promise<Still> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address}: ${response.status}`);
  const { picture } = await openSticker({ kind: 'picture', file: await response.blob(), side });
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
