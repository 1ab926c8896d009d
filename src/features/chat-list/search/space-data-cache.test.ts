import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { readSpaceData, refreshSpaceData } from './space-data-cache';

let folder: string;

beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-space-data-'));
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
});
beforeEach(() => setActiveAccountScope('anna'));
afterEach(() => void vi.useRealTimers());
afterAll(() => {
  setActiveAccountScope(null);
  rmSync(folder, { recursive: true, force: true });
});

/** Simulates a restart: only the database keeps its data. */
function restart() {
  setActiveAccountScope(null);
  setActiveAccountScope('anna');
}

test('concurrent callers share one request, and the data is fetched again after five minutes', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const fetch = vi.fn(async () => ['Тимур']);
  const responses = [refreshSpaceData('members:a', fetch), refreshSpaceData('members:a', fetch)];
  expect(await Promise.all(responses)).toEqual([['Тимур'], ['Тимур']]);

  vi.setSystemTime(Date.now() + 299_000);
  await refreshSpaceData('members:a', fetch);
  expect(fetch).toHaveBeenCalledTimes(1);
  vi.setSystemTime(Date.now() + 1000);
  await refreshSpaceData('members:a', fetch);
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('cached data survives a restart and a failing server', async () => {
  await refreshSpaceData('members:b', async () => ['Тимур']);
  await vi.waitFor(async () => expect(await loadFeedCache('spaceData:members:b')).toContain('Тимур'));
  restart();
  expect(await readSpaceData('members:b')).toEqual(['Тимур']);

  await saveFeedCache('spaceData:members:c', '{');
  expect(await readSpaceData('members:c')).toBeNull();
  await expect(refreshSpaceData('members:c', () => Promise.reject(new Error('offline')))).rejects.toThrow();
  expect(await refreshSpaceData('members:c', async () => ['Лиза'])).toEqual(['Лиза']);
});

test('a late response is not cached for a user who has signed in since', async () => {
  let respond = (_members: string[]) => {};
  const late = refreshSpaceData('members:d', () => new Promise<string[]>((resolve) => (respond = resolve)));
  setActiveAccountScope('timur');
  respond(['Тайный друг']);
  await late;
  expect(await readSpaceData('members:d')).toBeNull();
  expect(await refreshSpaceData('members:d', async () => ['Лиза'])).toEqual(['Лиза']);
});
