import { deletePicture } from '@/platform/pictures';

/** Files made on the way to a picture go with the screen that made them. No browser empties its cache folder. */
export function trackMadePictures() {
  const made = new Set<string>();
  let isOver = false;
  return {
    add(uri: string) {
      if (isOver) deletePicture(uri);
      else made.add(uri);
    },
    /** From now on somebody else uses it. */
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
