import { expect, test, vi } from 'vitest';
import { retainUrl } from '@/platform/retained-urls';
import { findStoredFile, getStoredFileUriSync, openStoredFile } from '@/platform/stored-files.node';
import { makeSpaceInMemory } from './eviction';

const MIB = 1024 * 1024;

vi.mock('@/platform/stored-files', async (original) => {
  const files = await original<typeof import('@/platform/stored-files.node')>();
  const listStoredFiles = (folder: string) =>
    files
      .listStoredFiles(folder)
      .map((file) => ({ ...file, size: Number(/(\d+) MiB/.exec(file.name)?.[1]) * MIB }));
  return { ...files, listStoredFiles, areFilesInMemory: () => true };
});

// The limit is 384 MiB, and the mock reads sizes from file names.
test('where files are kept in memory, new ones replace the oldest downloads that are not displayed', async () => {
  vi.useFakeTimers();
  const names = ['shown, 100 MiB', 'old, 100 MiB', 'new, 100 MiB'].map((name) => `attachments/${name}`);
  for (const name of names) {
    await openStoredFile(name);
    vi.advanceTimersByTime(1000);
  }
  retainUrl(getStoredFileUriSync(names[0]!)!);
  const listRemaining = () => names.filter(findStoredFile).map((name) => name.split(/[/,]/)[1]);
  await expect(makeSpaceInMemory(500 * MIB)).rejects.toThrow();
  await makeSpaceInMemory(50 * MIB);
  expect(listRemaining()).toEqual(['shown', 'old', 'new']);
  await makeSpaceInMemory(150 * MIB);
  expect(listRemaining()).toEqual(['shown', 'new']);
  await expect(makeSpaceInMemory(300 * MIB)).rejects.toThrow();
  expect(listRemaining()).toEqual(['shown']);
});
