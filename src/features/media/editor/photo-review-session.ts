import { createStore } from 'zustand/vanilla';
import type { ImageFile } from '@/model/types/media';
import { getImageSize } from '@/platform/image-processing';
import { alertError } from '@/store/alert-store';
import { saveEditedImage } from './edit-state';
import { FILTERS, type Filter } from './filters';
import { trackTempImages } from './temp-images';

interface ReviewState {
  /** Null until the photo has been measured. */
  image: ImageFile | null;
  isFilterPanelOpen: boolean;
  filter: Filter;
  isApplying: boolean;
}

const UNFILTERED = { isFilterPanelOpen: false, filter: FILTERS[0]!, isApplying: false };
const ASSUMED_SIZE = { width: 1080, height: 1440 };

export type PhotoReviewSession = ReturnType<typeof createPhotoReviewSession>;

/** Manages the review of a photo just taken. Each filter or edit is applied on top of the previous ones. */
export function createPhotoReviewSession(uri: string) {
  const store = createStore<ReviewState>()(() => ({ image: null, ...UNFILTERED }));
  const { setState: set, getState: get } = store;
  const tempImages = trackTempImages();
  /**
   * Number of the latest filter run. Closing the filters increases it, too, which discards the current run.
   */
  let lastRun = 0;

  function closeFilters() {
    lastRun++;
    set(UNFILTERED);
  }

  /** Replaces the photo with a file that the review owns from now on. */
  function replace(image: ImageFile) {
    tempImages.add(image.uri);
    set({ image });
  }

  return {
    store,
    async measure() {
      const size = await getImageSize(uri).catch(() => ASSUMED_SIZE);
      set({ image: { uri, ...size } });
    },
    openFilters: () => get().image && set({ ...UNFILTERED, isFilterPanelOpen: true }),
    closeFilters,
    selectFilter: (filter: Filter) => set({ filter }),
    async applyFilter() {
      const { image, filter, isApplying } = get();
      if (isApplying) return;
      if (!image || !filter.matrix) return closeFilters();
      const run = ++lastRun;
      set({ isApplying: true });
      try {
        const filtered = await saveEditedImage(image, { matrix: filter.matrix });
        if (run !== lastRun) return tempImages.add(filtered.uri);
        replace(filtered);
        set(UNFILTERED);
      } catch (error) {
        if (run !== lastRun) return;
        set({ isApplying: false });
        alertError('Не удалось применить фильтр', error);
      }
    },
    replace,
    /** Hands the photo over to the caller, together with its file. */
    attach(onAttach: (image: ImageFile) => void) {
      const { image } = get();
      if (!image) return;
      tempImages.untrack(image.uri);
      onAttach(image);
    },
    dispose() {
      lastRun++;
      tempImages.dispose();
    },
  };
}
