import { createStore } from 'zustand/vanilla';
import { alertError } from '@/store/alert-store';
import { trackTempImages } from '../editor/temp-images';
import { compressImageForSend } from '../picking/previews';

interface PhotoCaptureState {
  isTaking: boolean;
  /** The photo taken, until it is dismissed. */
  photo: string | null;
}

/** Takes the photos of one screen, one at a time. */
export function createPhotoCapture() {
  const store = createStore<PhotoCaptureState>()(() => ({ isTaking: false, photo: null }));
  const files = trackTempImages();
  let isLeft = false;
  return {
    store,
    async take(capture: () => Promise<string>) {
      if (store.getState().isTaking) return;
      store.setState({ isTaking: true });
      try {
        const taken = { uri: await capture(), mime: 'image/jpeg', width: null, height: null };
        files.add(taken.uri);
        const { uri } = await compressImageForSend(taken);
        files.add(uri);
        store.setState({ photo: uri });
      } catch (error) {
        if (!isLeft) alertError('Не удалось сделать фото', error);
      } finally {
        store.setState({ isTaking: false });
      }
    },
    dismissPhoto: () => store.setState({ photo: null }),
    /** Hands a photo over to the caller. `leave` deletes all others. */
    untrack: files.untrack,
    leave() {
      isLeft = true;
      files.end();
    },
  };
}
