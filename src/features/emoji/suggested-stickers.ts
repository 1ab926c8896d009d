import { stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import type { StickerPack } from '@/model/types/stickers';

const SUGGESTION_LIMIT = 48;

/** The same emoji may be written with or without this variation selector. */
const removeVariationSelectors = (emojis: string) => emojis.replaceAll('\uFE0F', '');

/** Returns stickers from the user's packs that match any of the emoji. */
export const findInstalledStickers = (emojis: string[], packs: StickerPack[]): StickerLink[] =>
  packs
    .flatMap(({ stickers }) => stickers)
    .filter((sticker) =>
      emojis.some((emoji) =>
        removeVariationSelectors(sticker.emojis).includes(removeVariationSelectors(emoji)),
      ),
    )
    .map(stickerToLink);

/** Returns stickers for an emoji without duplicates: first from the user's packs, then the others. */
export function suggestStickers(
  emoji: string,
  packs: StickerPack[],
  otherStickers: StickerLink[],
): StickerLink[] {
  const suggested = new Map<string, StickerLink>();
  for (const sticker of [...findInstalledStickers([emoji], packs), ...otherStickers]) {
    if (suggested.size === SUGGESTION_LIMIT) break;
    if (!suggested.has(sticker.id)) suggested.set(sticker.id, sticker);
  }
  return [...suggested.values()];
}
