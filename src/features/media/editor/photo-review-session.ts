import { createStore } from 'zustand/vanilla';
import type { ImageFile } from '@/model/types/media';
import { getImageSize } from '@/platform/image-processing';
import { alertError } from '@/store/alert-store';
import { saveEditedImage } from './edit-state';
import { FILTERS, type Filter } from './filters';
import { trackTempImages } from './temp-images';

interface ReviewState {
  /** Null until the photo has been measured. */
  picture: ImageFile | null;
  isPanelOpen: boolean;
  filter: Filter;
  isApplying: boolean;
}

const UNFILTERED = { isPanelOpen: false, filter: FILTERS[0]!, isApplying: false };
const ASSUMED_SIZE = { width: 1080, height: 1440 };

export type PhotoReviewSession = ReturnType<typeof createPhotoReviewSession>;

/** Review of a photo just taken. Filters and edits add up. */
export function createPhotoReviewSession(uri: string) {
  const store = createStore<ReviewState>()(() => ({ picture: null, ...UNFILTERED }));
  const { setState: set, getState: get } = store;
  const made = trackTempImages();
  /** A filter is discarded if the user leaves while it is being applied. */
  let lastStep = 0;

  function closeFilters() {
    lastStep++;
    set(UNFILTERED);
  }

  /** Replaces the photo with a file that the review owns from now on. */
  function replace(picture: ImageFile) {
    made.add(picture.uri);
    set({ picture });
  }

  return {
    store,
    async measure() {
      const size = await getImageSize(uri).catch(() => ASSUMED_SIZE);
      set({ picture: { uri, ...size } });
    },
    openFilters: () => get().picture && set({ ...UNFILTERED, isPanelOpen: true }),
    closeFilters,
    select: (filter: Filter) => set({ filter }),
    async applyFilter() {
      const { picture, filter, isApplying } = get();
      if (isApplying) return;
      if (!picture || !filter.matrix) return closeFilters();
      const step = ++lastStep;
      set({ isApplying: true });
      try {
        const colored = await saveEditedImage(picture, { matrix: filter.matrix });
        if (step !== lastStep) return made.add(colored.uri);
        replace(colored);
        set(UNFILTERED);
      } catch (error) {
        if (step !== lastStep) return;
        set({ isApplying: false });
        alertError('Не удалось применить фильтр', error);
      }
    },
    replace,
    /** Hands the photo over to the caller, together with its file. */
    attach(onAttach: (picture: ImageFile) => void) {
      const { picture } = get();
      if (!picture) return;
      made.untrack(picture.uri);
      onAttach(picture);
    },
    end() {
      lastStep++;
      made.end();
    },
  };
}
