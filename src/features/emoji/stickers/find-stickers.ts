import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import { isRetriableRequestFailure } from '@/session/api-client';
import { searchEmojis } from '../emoji-search';

/**
 * Returns the query and the first emoji it matches, because the server finds stickers only by their emoji.
 */
export function getStickerQueries(query: string): string[] {
  const [match] = searchEmojis(query);
  return [query, ...(match ? [match.emoji] : [])];
}

export async function findServerStickers(query: string): Promise<StickerLink[]> {
  const results = await combineSearches(getStickerQueries(query).map(searchStickers));
  return [...new Map(results.flat().map((sticker) => [sticker.id, stickerToLink(sticker)])).values()];
}

export const findGifStickers = async (query: string): Promise<StickerLink[]> =>
  (await searchGifStickers(query)).results.map(gifStickerToLink);

/**
 * Combines parallel searches. Results are returned even if another search fails. An empty result is returned
 * only if no search failed temporarily; searches that this server does not support count as empty.
 */
export async function combineSearches<Item>(searches: Promise<Item[]>[]): Promise<Item[][]> {
  const results = await Promise.allSettled(searches);
  const found = results.map((result) => (result.status === 'fulfilled' ? result.value : []));
  if (found.flat().length > 0) return found;
  for (const result of results) {
    if (result.status === 'rejected' && isRetriableRequestFailure(result.reason)) throw result.reason;
  }
  return found;
}
