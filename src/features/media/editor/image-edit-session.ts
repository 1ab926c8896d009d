import { createStore } from 'zustand/vanilla';
import type { EditState, EditStroke, ImageFile } from '@/model/types/media';
import type { ImageArea } from '@/platform/image-types';
import { createDevLogger } from '@/tools/dev-logger';
import { cropEditState, loadEditState, rotateEditState, saveEditedImage } from './edit-state';
import { getImageLayers } from './stroke-paths';
import { trackTempImages } from './temp-images';

interface EditingState {
  /** Undo history, oldest first; the last state is displayed. Empty until the image has loaded. */
  history: EditState[];
  hasFailed: boolean;
  /** The image is being rotated, cropped or saved. */
  isBusy: boolean;
  /** While cropping: the image including its rotation, and the area to keep. */
  crop: { draft: EditState; area: ImageArea } | null;
  /** The finished image, while it is previewed. */
  result: ImageFile | null;
}

const log = createDevLogger('image-editor');

const getFullArea = ({ width, height }: EditState): ImageArea => ({ x: 0, y: 0, width, height });

export type ImageEditSession = ReturnType<typeof createImageEditSession>;

/** Manages one image in the editor, from loading it to the finished file. */
export function createImageEditSession(sourceUri: string) {
  const store = createStore<EditingState>()(() => ({
    history: [],
    hasFailed: false,
    isBusy: false,
    crop: null,
    result: null,
  }));
  const { setState: set, getState: get } = store;
  const tempImages = trackTempImages();
  /**
   * Number of the latest step. Results of earlier ones are discarded, because the user has cancelled them.
   */
  let lastStep = 0;

  const current = () => get().history.at(-1);
  const push = (state: EditState) => set(({ history }) => ({ history: [...history, state] }));

  function cancelStep() {
    lastStep++;
    set({ isBusy: false });
  }

  async function runStep<Result extends ImageFile>(
    step: Promise<Result>,
    onResult: (result: Result) => void,
  ) {
    const stepNumber = ++lastStep;
    set({ isBusy: true });
    try {
      const result = await step;
      const resultUris = [result.uri, 'blurUri' in result ? result.blurUri : null];
      for (const uri of resultUris) {
        if (typeof uri === 'string' && uri !== sourceUri) tempImages.add(uri);
      }
      if (stepNumber === lastStep) onResult(result);
    } catch (error) {
      log('step failed', { error: String(error) }); // the image stays as it was
      if (stepNumber === lastStep && !current()) set({ hasFailed: true });
    }
    if (stepNumber === lastStep) set({ isBusy: false });
  }

  function cancelCrop() {
    cancelStep();
    set({ crop: null });
  }

  return {
    store,

    load: () => runStep(loadEditState(sourceUri), push),

    addStroke(stroke: EditStroke) {
      const state = current();
      if (state) push({ ...state, strokes: [...state.strokes, stroke] });
    },
    undo: () => set(({ history }) => ({ history: history.slice(0, Math.max(1, history.length - 1)) })),
    reset: () => set(({ history }) => ({ history: history.slice(0, 1) })),

    openCrop() {
      const draft = current();
      if (draft && !get().isBusy) set({ crop: { draft, area: getFullArea(draft) } });
    },
    moveCrop: (area: ImageArea) => set(({ crop }) => ({ crop: crop && { ...crop, area } })),
    async rotateDraft() {
      const { crop, isBusy } = get();
      if (!crop || isBusy) return;
      await runStep(rotateEditState(crop.draft), (draft) =>
        set({ crop: { draft, area: getFullArea(draft) } }),
      );
    },
    async applyCrop() {
      const { crop, isBusy } = get();
      if (!crop || isBusy) return;
      await runStep(cropEditState(crop.draft, crop.area), (state) => {
        if (state !== current()) push(state);
        set({ crop: null });
      });
    },
    cancelCrop,

    /** `onDone` takes over the image and its file. Without it, the image is previewed first. */
    async finish(onDone?: (image: ImageFile) => void) {
      const state = current();
      if (!state || get().isBusy) return;
      await runStep(saveEditedImage(state, getImageLayers(state)), (result) => {
        if (!onDone) return set({ result });
        tempImages.untrack(result.uri);
        onDone(result);
      });
    },
    closePreview: () => set({ result: null }),
    send(onSend: (image: ImageFile) => void) {
      const { result } = get();
      if (!result) return;
      tempImages.untrack(result.uri);
      onSend(result);
    },

    dispose() {
      cancelStep();
      tempImages.dispose();
    },
  };
}
