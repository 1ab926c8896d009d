import { createStore } from 'zustand/vanilla';
import type { PictureFile } from '@/model/types/media';
import { getImageSize } from '@/platform/pictures';
import { alertOfFailure } from '@/store/alert-store';
import { savePainted } from './edit-state';
import { FILTERS, type Filter } from './filters';
import { trackMadePictures } from './made-pictures';

interface ReviewState {
  /** Null until the photo has been measured. */
  picture: PictureFile | null;
  isPanelOpen: boolean;
  filter: Filter;
  isApplying: boolean;
}

const UNFILTERED = { isPanelOpen: false, filter: FILTERS[0]!, isApplying: false };
const ASSUMED_SIZE = { width: 1080, height: 1440 };

export type Reviewing = ReturnType<typeof createReviewing>;

/** Review of a photo just taken. Filters and edits add up. */
export function createReviewing(uri: string) {
  const store = createStore<ReviewState>()(() => ({ picture: null, ...UNFILTERED }));
  const { setState: set, getState: get } = store;
  const made = trackMadePictures();
  /** A filter is discarded if the user leaves while it is being applied. */
  let lastStep = 0;

  function leaveFilters() {
    lastStep++;
    set(UNFILTERED);
  }

  /** Replaces the photo with a file that the review owns from now on. */
  function replace(picture: PictureFile) {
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
    leaveFilters,
    select: (filter: Filter) => set({ filter }),
    async applyFilter() {
      const { picture, filter, isApplying } = get();
      if (isApplying) return;
      if (!picture || !filter.matrix) return leaveFilters();
      const step = ++lastStep;
      set({ isApplying: true });
      try {
        const colored = await savePainted(picture, { matrix: filter.matrix });
        if (step !== lastStep) return made.add(colored.uri);
        replace(colored);
        set(UNFILTERED);
      } catch (error) {
        if (step !== lastStep) return;
        set({ isApplying: false });
        alertOfFailure('Не удалось применить фильтр', error);
      }
    },
    replace,
    /** Hands the photo over to the caller, together with its file. */
    attach(onAttach: (picture: PictureFile) => void) {
      const { picture } = get();
      if (!picture) return;
      made.giveAway(picture.uri);
      onAttach(picture);
    },
    end() {
      lastStep++;
      made.end();
    },
  };
}
