import { deletePicture } from '@/platform/pictures';

/**
 * Tracks intermediate image files, to delete them together with the screen that made them. Browsers never
 * clear their cache folder.
 */
export function trackMadePictures() {
  const made = new Set<string>();
  let isOver = false;
  return {
    add(uri: string) {
      if (isOver) deletePicture(uri);
      else made.add(uri);
    },
    /** From now on, the file belongs to someone else. */
    giveAway(uri: string) {
      made.delete(uri);
    },
    end() {
      isOver = true;
      for (const uri of made) deletePicture(uri);
      made.clear();
    },
  };
}
