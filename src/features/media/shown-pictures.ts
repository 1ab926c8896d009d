import { perWorld } from '@/core/account-store';
import { holdAddress } from '@/platform/held-addresses';
import { isFromHere } from '@/platform/picked-files';

/** Attachment ids. Images shown before appear in the first frame, without their preview. */
export const shownPictures = perWorld(() => new Set<string>());

/**
 * URIs of the user's own images while they were being sent, by attachment id. Delivered messages start with
 * them: finding their own file takes a moment, in which the image would disappear.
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
