import { useEffect, useState } from 'react';
import { findGifStickers, findOwnStickers } from '../stickers/find-stickers';
import type { FoundStickers } from './sticker-entries';

const NOTHING: FoundStickers = { own: [], gifs: [] };

/** Asks both services at once. What was found before stays until both have answered. */
export function useStickerSearch(query: string) {
  const [found, setFound] = useState({ query: '', stickers: NOTHING });
  useEffect(() => {
    if (query === '') return setFound({ query, stickers: NOTHING });
    let isLatest = true;
    void Promise.all([findOwnStickers(query), findGifStickers(query)]).then(([own, gifs]) => {
      if (isLatest) setFound({ query, stickers: { own, gifs } });
    });
    return () => {
      isLatest = false;
    };
  }, [query]);
  return { found: found.stickers, isSearching: found.query !== query };
}
