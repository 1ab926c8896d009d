import { gifStickerToLink, searchGifStickers, searchStickers, stickerToLink } from '@/api/stickers-api';
import type { StickerLink } from '@/model/contents/sticker';
import { isRetriableRequestFailure } from '@/session/api-client';
import { searchEmojis } from '../emoji-search';

/** What somebody looks for by a word or an emoji: the server knows stickers by their emoji alone. */
export function wantedEmojis(query: string): string[] {
  const [meant] = searchEmojis(query);
  return [query, ...(meant ? [meant.emoji] : [])];
}

export async function findOwnStickers(query: string): Promise<StickerLink[]> {
  const answers = await findAmong(wantedEmojis(query).map(searchStickers));
  return [...new Map(answers.flat().map((sticker) => [sticker.id, stickerToLink(sticker)])).values()];
}

export const findGifStickers = async (query: string): Promise<StickerLink[]> =>
  (await searchGifStickers(query)).results.map(gifStickerToLink);

/**
 * Several are asked side by side, and what one finds is shown also when another fails. Only that nothing was found takes
 * an answer of all: those that this server does not know have none.
 */
export async function findAmong<Found>(searches: Promise<Found[]>[]): Promise<Found[][]> {
  const answers = await Promise.allSettled(searches);
  const found = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : []));
  if (found.flat().length > 0) return found;
  for (const answer of answers) {
    if (answer.status === 'rejected' && isRetriableRequestFailure(answer.reason)) throw answer.reason;
  }
  return found;
}
