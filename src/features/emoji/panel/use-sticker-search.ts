import { useStickersStore } from '@/store/stickers-store';
import type { AnswerStatus } from '@/ui/answer-status';
import { useAnswer } from '@/ui/use-answer';
import { findAmong, findGifStickers, findOwnStickers, wantedEmojis } from '../stickers/find-stickers';
import { installedStickers } from '../suggested-stickers';
import type { FoundStickers } from './sticker-entries';

/** Searches both services in parallel. Previous results stay until both have responded. */
export function useStickerSearch(query: string): { found: FoundStickers; status: AnswerStatus } {
  const packs = useStickersStore((state) => state.packs);
  const { status, value } = useAnswer(query || null, () =>
    findAmong([findOwnStickers(query), findGifStickers(query)]),
  );
  const [own = [], gifs = []] = value ?? [];
  // The user's own packs can be searched offline.
  const installed = status === 'error' ? installedStickers(wantedEmojis(query), packs) : [];
  return { found: { own: [...own, ...installed], gifs }, status };
}
