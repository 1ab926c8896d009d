import { valueFetchedLater } from '@/ui/fetched-later';

/** Large tables that no chat waits for: emoji stand as text until their picture is there. */

export const reactionPictures = valueFetchedLater(() => import('./reaction-pictures'));

export const stillPictures = valueFetchedLater(
  async () => (await import('../noto-pictures')).LOCAL_NOTO_EMOJI,
);
