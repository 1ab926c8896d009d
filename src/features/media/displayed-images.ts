import { perAccountAndMode } from '@/core/account-store';
import { isUrlOfThisTab } from '@/platform/file-urls';
import { retainUrl } from '@/platform/retained-urls';

/** Attachment ids. Images shown before appear in the first frame, without their preview. */
export const displayedImageIds = perAccountAndMode(() => new Set<string>());

/**
 * URIs of the user's own images while they were being sent, by attachment id. Delivered messages start with
 * them: finding their own file takes a moment, in which the image would disappear.
 */
const sentImages = perAccountAndMode(
  () => new Map<string, { uri: string; release(): void }>(),
  (images) => {
    for (const { release } of images.values()) release();
  },
);

export const getSentImageUri = (attachmentId: string) => sentImages().get(attachmentId)?.uri;

export function retainSentImage(attachmentId: string, uri: string) {
  const images = sentImages();
  if (images.has(attachmentId) || !isUrlOfThisTab(uri)) return;
  images.set(attachmentId, { uri, release: retainUrl(uri) });
}
