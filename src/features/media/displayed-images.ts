import { perAccountAndMode } from '@/core/account-store';
import { isUrlOfThisTab } from '@/platform/file-urls';
import { retainUrl } from '@/platform/retained-urls';

/** Ids of images that were displayed before. They appear immediately, without their blurred preview. */
export const displayedImageIds = perAccountAndMode(() => new Set<string>());

/**
 * URIs of the user's own images while they were being sent, by attachment id. Once sent, messages continue to
 * display them until their stored file is found. Otherwise, the image would disappear for a moment.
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
