// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { type StorageState, useStorage } from './use-storage';

const files = vi.hoisted(() => ({
  STORAGE_CATEGORIES: ['photo', 'video', 'file'],
  getStorageUsage: async () => ({ photo: 3, video: 2, file: 0 }),
  clearStorage: vi.fn(async () => {}),
}));
vi.mock('@/messaging/storage-usage', () => files);

const { show } = openPage();
let storage: StorageState;

function Page() {
  storage = useStorage();
  return storage.categories.join();
}

test('deselected categories stay on the device', async () => {
  show(createElement(Page));
  await vi.waitFor(async () => {
    // Measured after the page has rendered.
    await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
    expect(document.body.textContent).toBe('photo,video');
  });
  act(() => storage.toggle('photo' as never));
  await act(() => storage.clear());
  expect(files.clearStorage).toHaveBeenCalledWith(['video']);
});
