import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';

// Two services are asked side by side. One that fails has found nothing: the answer of the other shows all the same.

export const findOwnStickers = (query: string): Promise<StickerLink[]> =>
  searchStickers(query).then(
    (stickers) => stickers.map(stickerToLink),
    () => [],
  );

export const findGifStickers = (query: string): Promise<StickerLink[]> =>
  searchGifStickers(query).then(
    ({ results }) => results.map(gifStickerToLink),
    () => [],
  );
