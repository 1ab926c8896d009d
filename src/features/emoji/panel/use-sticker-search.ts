import { useEffect, useState } from 'react';
import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { FoundStickers } from './sticker-entries';

const NOTHING: FoundStickers = { own: [], gifs: [] };

/** Asks both services at once. What was found before stays until both have answered. */
export function useStickerSearch(query: string) {
  const [found, setFound] = useState({ query: '', stickers: NOTHING });
  useEffect(() => {
    if (query === '') return setFound({ query, stickers: NOTHING });
    let isLatest = true;
    // A service that fails has found nothing.
    const own = searchStickers(query).then(
      (stickers) => stickers.map(stickerToLink),
      () => [],
    );
    const gifs = searchGifStickers(query).then(
      ({ results }) => results.map(gifStickerToLink),
      () => [],
    );
    void Promise.all([own, gifs]).then(([own, gifs]) => {
      if (isLatest) setFound({ query, stickers: { own, gifs } });
    });
    return () => {
      isLatest = false;
    };
  }, [query]);
  return { found: found.stickers, isSearching: found.query !== query };
}
