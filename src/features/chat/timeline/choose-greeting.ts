import { fetchCatalog, fetchPack, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import type { StickerPack } from '@/model/types/stickers';

const PACK_COUNT = 3;
/** Waving and raised hands. */
const GREETINGS = ['\u{1F44B}', '\u{1F91A}', '\u{1F590}', '\u{1F64B}'];

/** Picks a random public sticker, preferably one that waves; null if there is none. */
export async function chooseGreeting(): Promise<StickerLink | null> {
  const catalog = await fetchCatalog();
  const packs = catalog.filter(({ stickers, stickerCount }) => stickers.length > 0 || stickerCount > 0);
  const chosen = Array.from({ length: PACK_COUNT }, () => takeRandom(packs)).flat();
  const stickers = (await Promise.all(chosen.map(fetchStickers))).flat();
  const greetings = stickers.filter(({ emojis }) => GREETINGS.some((hand) => emojis.includes(hand)));
  const [sticker] = takeRandom(greetings.length > 0 ? greetings : stickers);
  return sticker ? stickerToLink(sticker) : null;
}

/** Removes and returns a random item, if there is one. */
const takeRandom = <Item>(items: Item[]): Item[] => items.splice(Math.floor(Math.random() * items.length), 1);

async function fetchStickers({ id, stickers }: StickerPack) {
  if (stickers.length > 0) return stickers;
  const pack = await fetchPack(id).catch(() => null); // the other packs will do
  return pack?.stickers ?? [];
}
