import { afterEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/this-account';
import { TAKEN_BACK_FOLDER } from '@/messaging/attachments/cache';
import { enforceDownloadCacheLimit } from '@/messaging/attachments/eviction';
import { findStored, openStored, storedAddress } from '@/platform/stored-files';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { keepWaitingFiles } from './waiting-files';

afterEach(() => void vi.useRealTimers());

test('a file taken back from an unsent message is kept as long as it is in the composer', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const name of ['waiting', 'forgotten']) {
    const file = await openStored(`${TAKEN_BACK_FOLDER}/${name}`);
    await file.write(0, new Uint8Array(10));
  }
  const uri = (await storedAddress(`${TAKEN_BACK_FOLDER}/waiting`))!;
  keepWaitingFiles('chat', [{ uri, mime: 'image/jpeg', name: 'a.jpg', kind: 'image' }]);
  vi.setSystemTime(Date.now() + 8 * 86_400_000);
  await enforceDownloadCacheLimit(); // as after each download
  expect(findStored(`${TAKEN_BACK_FOLDER}/forgotten`)).toBeNull();
  expect(findStored(`${TAKEN_BACK_FOLDER}/waiting`)).not.toBeNull();
  keepWaitingFiles('chat', []);
});

const photo = { uri: 'blob:1', mime: 'image/jpeg', name: 'a.jpg', kind: 'image' } as const;

test('files staged in the decoy chats are released with them, and real ones are kept', () => {
  setDecoyMode(true);
  keepWaitingFiles('feed', [photo]);
  setDecoyMode(false);
  expect(hasUnsavedWork()).toBe(false);
  keepWaitingFiles('feed', [photo]);
  setDecoyMode(true);
  keepWaitingFiles('feed', []);
  setDecoyMode(false);
  expect(hasUnsavedWork()).toBe(true);
  keepWaitingFiles('feed', []);
});

test('the page does not close without a warning while files are staged', () => {
  keepWaitingFiles('feed', []);
  expect(hasUnsavedWork()).toBe(false);
  keepWaitingFiles('feed', [photo]);
  keepWaitingFiles('feed', [photo, photo]);
  expect(hasUnsavedWork()).toBe(true);
  keepWaitingFiles('feed', []);
  expect(hasUnsavedWork()).toBe(false);
});
