import { expect, test, vi } from 'vitest';
import type { Space } from '@/model/types/spaces';
import { tellServerEvent } from '@/session/server-events';
import { signInSomebodyNew } from '@/storage/test-records';
import { useAuthStore } from './auth-store';
import { useSpacesStore } from './spaces-store';

const answer = vi.hoisted(() => ({ nameCiphertext: null as string | null }));
const getSpaces = vi.hoisted(() => vi.fn());
vi.mock('@/api/spaces-api', () => ({ getSpaces }));
vi.mock('@/crypto/metadata', () => ({ decryptSpaceName: async (_id: string, name: string) => name }));

test('the name of a space that another device has just made is asked for until it is there', async () => {
  signInSomebodyNew();
  useAuthStore.setState({ status: 'authenticated' });
  getSpaces.mockImplementation(async () => [{ id: 'new', isLegacy: false, ...answer } as Space]);
  const name = () => useSpacesStore.getState().spaceNames.new;
  vi.useFakeTimers({ toFake: ['setTimeout'] });

  tellServerEvent('space.added', {});
  await vi.waitFor(() => expect(name()).toBe('Пространство'));
  answer.nameCiphertext = 'Театр';
  vi.advanceTimersByTime(1000);
  await vi.waitFor(() => expect(name()).toBe('Театр'));
  getSpaces.mockClear();
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  expect(getSpaces).not.toHaveBeenCalled();
});
