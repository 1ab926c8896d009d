import { perAccountAndMode } from '@/core/account-store';
import { isUrlOfThisTab } from '@/platform/file-urls';
import { retainUrl } from '@/platform/retained-urls';

/** Attachment ids. Images shown before appear in the first frame, without their preview. */
export const displayedImageIds = perAccountAndMode(() => new Set<string>());

/**
 * URIs of the user's own images while they were being sent, by attachment id. Delivered messages start with
 * them: finding their own file takes a moment, in which the image would disappear.
 */
const sentPictures = perAccountAndMode(
  () => new Map<string, { uri: string; letGo(): void }>(),
  (pictures) => {
    for (const { letGo } of pictures.values()) letGo();
  },
);

export const getSentImageUri = (attachmentId: string) => sentPictures().get(attachmentId)?.uri;

export function retainSentImage(attachmentId: string, uri: string) {
  const pictures = sentPictures();
  if (pictures.has(attachmentId) || !isUrlOfThisTab(uri)) return;
  pictures.set(attachmentId, { uri, letGo: retainUrl(uri) });
}
