import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import { searchEmojis } from '../emoji-search';

// Two services are asked side by side. One that fails has found nothing: the answer of the other shows all the same.

/** The server knows stickers by their emoji alone: a word is looked up as the first emoji that it means. */
export async function findOwnStickers(query: string): Promise<StickerLink[]> {
  const [meant] = searchEmojis(query);
  const answers = await Promise.all(
    [query, ...(meant ? [meant.emoji] : [])].map((wanted) => searchStickers(wanted).catch(() => [])),
  );
  return [...new Map(answers.flat().map((sticker) => [sticker.id, stickerToLink(sticker)])).values()];
}

export const findGifStickers = (query: string): Promise<StickerLink[]> =>
  searchGifStickers(query).then(
    ({ results }) => results.map(gifStickerToLink),
    () => [],
  );
