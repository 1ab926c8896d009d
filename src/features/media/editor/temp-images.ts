import { deleteImage } from '@/platform/image-processing';

/**
 * Tracks intermediate image files, to delete them together with the screen that made them. Browsers never
 * clear their cache folder.
 */
export function trackTempImages() {
  const made = new Set<string>();
  let isOver = false;
  return {
    add(uri: string) {
      if (isOver) deleteImage(uri);
      else made.add(uri);
    },
    /** From now on, the file belongs to someone else. */
    untrack(uri: string) {
      made.delete(uri);
    },
    end() {
      isOver = true;
      for (const uri of made) deleteImage(uri);
      made.clear();
    },
  };
}
