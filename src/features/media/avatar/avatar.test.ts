import { expect, test, vi } from 'vitest';
import { takeAvatarFull } from '@/api/profile-cache';
import { setActiveAccountScope } from '@/core/account-scope';
import { useAvatarCropStore } from '@/store/viewer-stores';
import { clampCropTransform, getCropArea, getCropStage } from './crop-geometry';
import { pickAvatarDataUri } from './pick-avatar';

vi.mock('@/platform/pickers', () => ({ pickImages: async () => [{ uri: 'blob:photo' }] }));

const PHONE = { width: 400, height: 800 };
const LANDSCAPE = { width: 4000, height: 3000 };
const PORTRAIT = { width: 3000, height: 4000 };

test.each([
  [LANDSCAPE, { zoom: 1, x: 0, y: 0 }, [500, 0, 3000]],
  [LANDSCAPE, { zoom: 2, x: 0, y: 0 }, [1250, 750, 1500]],
  // As far right as possible; there is no space to move up or down.
  [LANDSCAPE, { zoom: 1, x: 9999, y: 50 }, [0, 0, 3000]],
  [PORTRAIT, { zoom: 1, x: 50, y: -9999 }, [0, 1000, 3000]],
  [LANDSCAPE, { zoom: 9, x: 0, y: 0 }, [1700, 1200, 600]],
  [{ width: 3, height: 2 }, { zoom: 5, x: 9999, y: 9999 }, [0, 0, 1]],
])('an image of %j at %j is cropped to the square %j', (image, requested, [x, y, side]) => {
  const stage = getCropStage(PHONE, image);
  const square = getCropArea(clampCropTransform(requested, stage), stage, image);
  expect(square).toEqual({ x, y, width: side, height: side });
});

const cropStore = useAvatarCropStore;
const waitUntilOpen = () => vi.waitFor(() => expect(cropStore.getState().session).not.toBe(null));

test('the large avatar can be retrieved with the small one', async () => {
  const picked = pickAvatarDataUri();
  await waitUntilOpen();
  cropStore.getState().close({ avatar: 'small', avatarFull: 'large' });
  expect([await picked, takeAvatarFull('small')]).toEqual(['small', 'large']);
});

test.each<[string, () => void]>([
  ['was cancelled', () => cropStore.getState().close()],
  ['was replaced by another one', () => void cropStore.getState().open('blob:other')],
  ['closed because the account changed', () => setActiveAccountScope('another-account')],
])('a dialog that %s returns no avatar', async (_, closeDialog) => {
  const picked = pickAvatarDataUri();
  await waitUntilOpen();
  closeDialog();
  expect(await picked).toBe(null);
});
