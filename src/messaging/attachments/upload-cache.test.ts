import { expect, test, vi } from 'vitest';
import { findStoredFile, openStoredFile } from '@/platform/stored-files.node';
import { deleteUploadCache, uploadCacheFile } from './cache';

const browser = vi.hoisted(() => ({ hasListedFiles: false, listFiles: () => {} }));
vi.mock('@/platform/stored-files', async (original) => {
  const stored = await original<typeof import('@/platform/stored-files')>();
  const storedFilesReady = new Promise<void>((resolve) => {
    browser.listFiles = resolve;
  }).then(() => {
    browser.hasListedFiles = true;
  });
  const listStoredFiles = (folder: string) => (browser.hasListedFiles ? stored.listStoredFiles(folder) : []);
  return { ...stored, storedFilesReady, listStoredFiles };
});

test('an encrypted file is deleted even if the browser has not listed its files yet', async () => {
  const path = uploadCacheFile('a_0');
  await (await openStoredFile(path)).write(0, Uint8Array.of(1));
  const deletion = deleteUploadCache('a_0');
  browser.listFiles();
  await deletion;
  expect(findStoredFile(path)).toBeNull();
});
