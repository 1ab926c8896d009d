import { beforeEach, expect, test, vi } from 'vitest';
import { useAppAlertStore } from '@/store/alert-store';
import { createPhotoCapture } from './photo-capture';

const deleteImage = vi.fn();
vi.mock('@/platform/image-processing', () => ({
  encodeImage: async (uri: string) => ({ uri: `${uri}-small`, width: 4, height: 3 }),
  deleteImage: (uri: string) => deleteImage(uri),
}));

beforeEach(() => void vi.clearAllMocks());

test('two quick taps take one photo, and unused photos are deleted with the screen', async () => {
  const capture = createPhotoCapture();
  const camera = vi.fn(async () => 'file:///1');
  await Promise.all([capture.takePhoto(camera), capture.takePhoto(camera)]);
  expect(camera).toHaveBeenCalledOnce();
  expect(capture.store.getState()).toEqual({ isTaking: false, photo: 'file:///1-small' });
  capture.dismissPhoto();
  await capture.takePhoto(async () => 'file:///2');
  capture.untrack('file:///2-small');
  capture.dispose();
  expect(deleteImage.mock.calls.flat()).toEqual(['file:///1', 'file:///1-small', 'file:///2']);
});

test('a failed photo is reported only while the screen is open', async () => {
  const capture = createPhotoCapture();
  const fail = () => Promise.reject(new Error('нет места'));
  await capture.takePhoto(fail);
  const pendingPhoto = capture.takePhoto(fail);
  capture.dispose();
  await pendingPhoto;
  expect(useAppAlertStore.getState().queue).toMatchObject([
    { title: 'Не удалось сделать фото', message: 'нет места' },
  ]);
});
