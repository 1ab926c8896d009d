import { useStickersStore } from '@/store/stickers-store';
import type { QueryStatus } from '@/ui/query-status';
import { useQuery } from '@/ui/use-query';
import {
  combineSearches,
  findGifStickers,
  findServerStickers,
  getStickerQueries,
} from '../stickers/find-stickers';
import { installedStickers } from '../suggested-stickers';
import type { FoundStickers } from './sticker-entries';

/** Searches both services in parallel. Previous results stay until both have responded. */
export function useStickerSearch(query: string): { found: FoundStickers; status: QueryStatus } {
  const packs = useStickersStore((state) => state.packs);
  const { status, value } = useQuery(query || null, () =>
    combineSearches([findServerStickers(query), findGifStickers(query)]),
  );
  const [own = [], gifs = []] = value ?? [];
  // The user's own packs can be searched offline.
  const installed = status === 'error' ? installedStickers(getStickerQueries(query), packs) : [];
  return { found: { own: [...own, ...installed], gifs }, status };
}
