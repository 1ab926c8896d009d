import { useStickersStore } from '@/store/stickers-store';
import type { AnswerStatus } from '@/ui/answer-status';
import { useAnswer } from '@/ui/use-answer';
import { findAmong, findGifStickers, findOwnStickers, wantedEmojis } from '../stickers/find-stickers';
import { installedStickers } from '../suggested-stickers';
import type { FoundStickers } from './sticker-entries';

/** Asks both services at once. What was found before stays until both have answered. */
export function useStickerSearch(query: string): { found: FoundStickers; status: AnswerStatus } {
  const packs = useStickersStore((state) => state.packs);
  const { status, value } = useAnswer(query || null, () =>
    findAmong([findOwnStickers(query), findGifStickers(query)]),
  );
  const [own = [], gifs = []] = value ?? [];
  // Without a line the person's own packs are there all the same.
  const installed = status === 'error' ? installedStickers(wantedEmojis(query), packs) : [];
  return { found: { own: [...own, ...installed], gifs }, status };
}
