import { deleteImage } from '@/platform/image-processing';

/**
 * Tracks intermediate image files, to delete them together with the screen that made them. Browsers never
 * clear their cache folder.
 */
export function trackTempImages() {
  const uris = new Set<string>();
  let isDisposed = false;
  return {
    add(uri: string) {
      if (isDisposed) deleteImage(uri);
      else uris.add(uri);
    },
    /** Keeps the file, which the caller now owns. */
    untrack(uri: string) {
      uris.delete(uri);
    },
    dispose() {
      isDisposed = true;
      for (const uri of uris) deleteImage(uri);
      uris.clear();
    },
  };
}
