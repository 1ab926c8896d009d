import { createStore } from 'zustand/vanilla';
import { alertOfFailure } from '@/store/alert-store';
import { trackMadePictures } from '../editor/made-pictures';
import { compressImageForSend } from '../picking/previews';

interface PhotoCaptureState {
  isTaking: boolean;
  /** The photo taken, until it is dismissed. */
  photo: string | null;
}

/** Takes the photos of one screen, one at a time. */
export function createPhotoCapture() {
  const store = createStore<PhotoCaptureState>()(() => ({ isTaking: false, photo: null }));
  const files = trackMadePictures();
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
        if (!isLeft) alertOfFailure('Не удалось сделать фото', error);
      } finally {
        store.setState({ isTaking: false });
      }
    },
    putAway: () => store.setState({ photo: null }),
    /** Hands a photo over to the caller. `leave` deletes all others. */
    giveAway: files.giveAway,
    leave() {
      isLeft = true;
      files.end();
    },
  };
}
