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
  const tempImages = trackTempImages();
  let isDisposed = false;
  return {
    store,
    async takePhoto(capture: () => Promise<string>) {
      if (store.getState().isTaking) return;
      store.setState({ isTaking: true });
      try {
        const photo = { uri: await capture(), mime: 'image/jpeg', width: null, height: null };
        tempImages.add(photo.uri);
        const { uri } = await compressImageForSend(photo);
        tempImages.add(uri);
        store.setState({ photo: uri });
      } catch (error) {
        if (!isDisposed) alertError('Не удалось сделать фото', error);
      } finally {
        store.setState({ isTaking: false });
      }
    },
    dismissPhoto: () => store.setState({ photo: null }),
    /** Hands a photo over to the caller. `dispose` deletes all others. */
    untrack: tempImages.untrack,
    dispose() {
      isDisposed = true;
      tempImages.dispose();
    },
  };
}
