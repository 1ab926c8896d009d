import { valueFetchedLater } from '@/ui/fetched-later';

/** Large tables that no chat waits for: emoji are text until their image is available. */

export const reactionPictures = valueFetchedLater(() => import('./reaction-pictures'));

export const stillPictures = valueFetchedLater(
  async () => (await import('../noto-pictures')).LOCAL_NOTO_EMOJI,
);
