import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import { isRetriableRequestFailure } from '@/session/api-client';
import { searchEmojis } from '../emoji-search';

/** Returns the query and the emoji it stands for, because the server finds stickers only by their emoji. */
export function getStickerQueries(query: string): string[] {
  const [meant] = searchEmojis(query);
  return [query, ...(meant ? [meant.emoji] : [])];
}

export async function findServerStickers(query: string): Promise<StickerLink[]> {
  const answers = await combineSearches(getStickerQueries(query).map(searchStickers));
  return [...new Map(answers.flat().map((sticker) => [sticker.id, stickerToLink(sticker)])).values()];
}

export const findGifStickers = async (query: string): Promise<StickerLink[]> =>
  (await searchGifStickers(query)).results.map(gifStickerToLink);

/**
 * Combines parallel searches. Results are returned even if another search fails. An empty result is returned
 * only if no search failed temporarily; searches that this server does not support count as empty.
 */
export async function combineSearches<Found>(searches: Promise<Found[]>[]): Promise<Found[][]> {
  const answers = await Promise.allSettled(searches);
  const found = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : []));
  if (found.flat().length > 0) return found;
  for (const answer of answers) {
    if (answer.status === 'rejected' && isRetriableRequestFailure(answer.reason)) throw answer.reason;
  }
  return found;
}
