import { perWorld } from '@/core/account-store';
import { holdAddress } from '@/platform/held-addresses';
import { isFromHere } from '@/platform/picked-files';

/** Attachment ids. What was shown before stands in the first frame again, without its preview. */
export const shownPictures = perWorld(() => new Set<string>());

/**
 * By attachment id, the addresses under which own pictures were shown on their way. Messages that have arrived begin
 * with them: a file of their own needs a moment to be found, in which the picture would vanish.
 */
const sentPictures = perWorld(
  () => new Map<string, { uri: string; letGo(): void }>(),
  (pictures) => {
    for (const { letGo } of pictures.values()) letGo();
  },
);

export const sentPicture = (attachmentId: string) => sentPictures().get(attachmentId)?.uri;

export function keepSentPicture(attachmentId: string, uri: string) {
  const pictures = sentPictures();
  if (pictures.has(attachmentId) || !isFromHere(uri)) return;
  pictures.set(attachmentId, { uri, letGo: holdAddress(uri) });
}
