import { useStickersStore } from '@/store/stickers-store';
import type { QueryStatus } from '@/ui/query-status';
import { useQuery } from '@/ui/use-query';
import {
  combineSearches,
  findGifStickers,
  findServerStickers,
  getStickerQueries,
} from '../stickers/find-stickers';
import { findInstalledStickers } from '../suggested-stickers';
import type { StickerSearchResults } from './sticker-entries';

/** Searches both services in parallel. Previous results stay until both have responded. */
export function useStickerSearch(query: string): { results: StickerSearchResults; status: QueryStatus } {
  const packs = useStickersStore((state) => state.packs);
  const { status, value } = useQuery(query || null, () =>
    combineSearches([findServerStickers(query), findGifStickers(query)]),
  );
  const [stickers = [], gifs = []] = value ?? [];
  // The user's own packs can be searched offline.
  const installed = status === 'error' ? findInstalledStickers(getStickerQueries(query), packs) : [];
  return { results: { stickers: [...stickers, ...installed], gifs }, status };
}
