import { expect, test, vi } from 'vitest';
import { holdAddress } from '@/platform/held-addresses';
import { findStored, knownAddress, openStored } from '@/platform/stored-files.node';
import { makeRoomInMemory } from './eviction';

const MIB = 1024 * 1024;

vi.mock('@/platform/stored-files', async (original) => {
  const files = await original<typeof import('@/platform/stored-files.node')>();
  const listStored = (folder: string) =>
    files
      .listStored(folder)
      .map((file) => ({ ...file, size: Number(/(\d+) MiB/.exec(file.name)?.[1]) * MIB }));
  return { ...files, listStored, areFilesInMemory: () => true };
});

test('where files are kept in memory, the oldest downloads make room, but none that is displayed', async () => {
  vi.useFakeTimers();
  const names = ['shown, 100 MiB', 'old, 100 MiB', 'new, 100 MiB'].map((name) => `attachments/${name}`);
  for (const name of names) {
    await openStored(name);
    vi.advanceTimersByTime(1000);
  }
  holdAddress(knownAddress(names[0]!)!);
  const left = () => names.filter(findStored).map((name) => name.split(/[/,]/)[1]);
  await expect(makeRoomInMemory(500 * MIB)).rejects.toThrow();
  await makeRoomInMemory(50 * MIB);
  expect(left()).toEqual(['shown', 'old', 'new']);
  await makeRoomInMemory(150 * MIB);
  expect(left()).toEqual(['shown', 'new']);
  await expect(makeRoomInMemory(300 * MIB)).rejects.toThrow();
  expect(left()).toEqual(['shown']);
});
