import { perWorld } from '@/core/account-store';

/** Attachment ids. What was shown before stands in the first frame again, without its preview. */
export const shownPictures = perWorld(() => new Set<string>());

/**
 * By attachment id, the addresses under which own pictures were shown on their way. Messages that have arrived begin
 * with them: a file of their own needs a moment to be found, in which the picture would vanish.
 */
export const sentPictures = perWorld(() => new Map<string, string>());
