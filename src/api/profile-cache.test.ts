import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import type { PublicProfile } from '@/model/types/people';
import { documentPath, readText, writeText } from '@/platform/files';
import {
  hydrateProfileCache,
  loadAvatarFullCached,
  peekCachedProfile,
  rememberAvatarFull,
  rememberProfile,
  takeAvatarFull,
} from './profile-cache';

const FILE = documentPath('public-profiles.json');
const profile = (id: string, fields: Partial<PublicProfile> = {}): PublicProfile => ({
  id,
  displayName: id,
  username: null,
  email: '',
  avatar: null,
  isOnline: false,
  lastSeenAt: null,
  ...fields,
});

beforeEach(() => {
  vi.useFakeTimers();
  setActiveAccountScope('me');
});
afterEach(async () => {
  setActiveAccountScope(null);
  await hydrateProfileCache();
  vi.useRealTimers();
});

test('profiles are restored after a restart, and newer responses take precedence', async () => {
  await writeText(FILE, JSON.stringify([profile('old'), profile('a', { displayName: 'stored' }), null, 'x']));
  rememberProfile(profile('a', { avatar: 'x'.repeat(90_000) })); // cached without it, as it is too large
  await hydrateProfileCache();
  expect(peekCachedProfile('old')?.displayName).toBe('old');
  expect(peekCachedProfile('a')).toEqual(profile('a'));
  await vi.advanceTimersByTimeAsync(2000);
  expect(JSON.parse((await readText(FILE))!).map(({ id }: PublicProfile) => id)).toEqual(['a', 'old']);
});

test('the cache keeps 400 profiles', () => {
  for (let index = 0; index <= 400; index += 1) rememberProfile(profile(`p${index}`));
  expect(peekCachedProfile('p0')).toBeNull();
  expect(peekCachedProfile('p1')).not.toBeNull();
});

test('no real profile is visible behind the decoy PIN', () => {
  rememberProfile(profile('a'));
  setDecoyMode(true);
  expect(peekCachedProfile('a')).toBeNull();
  setDecoyMode(false);
  expect(peekCachedProfile('a')).not.toBeNull();
});

test('cached profiles are deleted together with the account', async () => {
  rememberProfile(profile('a'));
  await vi.advanceTimersByTimeAsync(2000);
  rememberProfile(profile('b'));
  setActiveAccountScope('other');
  expect(peekCachedProfile('a')).toBeNull();
  await vi.advanceTimersByTimeAsync(5000);
  expect(peekCachedProfile('a')).toBeNull();
  expect(await readText(FILE)).toBeNull();
});

test('full-size avatars are loaded once, until a new avatar is picked', async () => {
  const load = vi.fn(async () => 'full');
  expect([
    await loadAvatarFullCached('user:1', 'small', load),
    await loadAvatarFullCached('user:1', 'small', load),
  ]).toEqual(['full', 'full']);
  expect(load).toHaveBeenCalledTimes(1);
  load.mockResolvedValue('newer');
  expect(await loadAvatarFullCached('user:1', 'changed by another user', load)).toBe('newer');
  rememberAvatarFull('small', 'big');
  expect(takeAvatarFull('small')).toBe('big');
  await loadAvatarFullCached('user:1', 'small', load);
  expect(load).toHaveBeenCalledTimes(3);
});
