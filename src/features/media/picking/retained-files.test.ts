import { afterEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { COMPOSER_FILES_FOLDER } from '@/messaging/attachments/cache';
import { enforceDownloadCacheLimit } from '@/messaging/attachments/eviction';
import { findStoredFile, getStoredFileUri, openStoredFile } from '@/platform/stored-files';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { retainStagedFiles } from './retained-files';

afterEach(() => void vi.useRealTimers());

test('a file returned to the composer from an unsent message is not deleted as long as it is staged', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const name of ['waiting', 'forgotten']) {
    const file = await openStoredFile(`${COMPOSER_FILES_FOLDER}/${name}`);
    await file.write(0, new Uint8Array(10));
  }
  const uri = (await getStoredFileUri(`${COMPOSER_FILES_FOLDER}/waiting`))!;
  retainStagedFiles('chat', [{ uri, mime: 'image/jpeg', name: 'a.jpg', kind: 'image' }]);
  vi.setSystemTime(Date.now() + 8 * 86_400_000); // abandoned files are deleted after 7 days
  await enforceDownloadCacheLimit(); // as after each download
  expect(findStoredFile(`${COMPOSER_FILES_FOLDER}/forgotten`)).toBeNull();
  expect(findStoredFile(`${COMPOSER_FILES_FOLDER}/waiting`)).not.toBeNull();
  retainStagedFiles('chat', []);
});

const photo = { uri: 'blob:1', mime: 'image/jpeg', name: 'a.jpg', kind: 'image' } as const;

test('files staged in the decoy chats are released with them, and real ones are kept', () => {
  setDecoyMode(true);
  retainStagedFiles('feed', [photo]);
  setDecoyMode(false);
  expect(hasUnsavedWork()).toBe(false);
  retainStagedFiles('feed', [photo]);
  setDecoyMode(true);
  retainStagedFiles('feed', []);
  setDecoyMode(false);
  expect(hasUnsavedWork()).toBe(true);
  retainStagedFiles('feed', []);
});

test('closing the page requires a confirmation while files are staged', () => {
  retainStagedFiles('feed', []);
  expect(hasUnsavedWork()).toBe(false);
  retainStagedFiles('feed', [photo]);
  retainStagedFiles('feed', [photo, photo]);
  expect(hasUnsavedWork()).toBe(true);
  retainStagedFiles('feed', []);
  expect(hasUnsavedWork()).toBe(false);
});
