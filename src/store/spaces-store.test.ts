import { expect, test, vi } from 'vitest';
import type { Space } from '@/model/types/spaces';
import { emitServerEvent } from '@/session/server-events';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAuthStore } from './auth-store';
import { useSpacesStore } from './spaces-store';

const encryptedName = vi.hoisted(() => ({ nameCiphertext: null as string | null }));
const getSpaces = vi.hoisted(() => vi.fn());
const reorderSpaces = vi.hoisted(() => vi.fn());
vi.mock('@/api/spaces-api', () => ({ getSpaces, reorderSpaces }));
vi.mock('@/crypto/metadata', () => ({ decryptSpaceName: async (_id: string, name: string) => name }));

test('the name of a space just created on another device is requested until it is available', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  getSpaces.mockImplementation(async () => [{ id: 'new', isLegacy: false, ...encryptedName } as Space]);
  const name = () => useSpacesStore.getState().spaceNames.new;
  vi.useFakeTimers({ toFake: ['setTimeout'] });

  emitServerEvent('space.added', {});
  await vi.waitFor(() => expect(name()).toBe('Пространство'));
  encryptedName.nameCiphertext = 'Театр';
  vi.advanceTimersByTime(1000);
  await vi.waitFor(() => expect(name()).toBe('Театр'));
  getSpaces.mockClear();
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  expect(getSpaces).not.toHaveBeenCalled();
});

test('repeated reordering reloads the spaces immediately, and once more when it has stopped', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  getSpaces.mockReset().mockResolvedValue([]);
  vi.useFakeTimers();
  for (let time = 0; time < 6; time++) {
    emitServerEvent('space.added', {}); // also sent when spaces are reordered
    await vi.advanceTimersByTimeAsync(300);
    expect(getSpaces).toHaveBeenCalledOnce();
  }
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect(getSpaces).toHaveBeenCalledTimes(2);
});

test('spaces keep their latest order while it is being saved, and revert when the server rejects it', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  let stored = ['a', 'b', 'c'];
  getSpaces.mockImplementation(async () => ['global', ...stored].map((id) => ({ id }) as Space));
  const responders: ((isAccepted: boolean) => void)[] = [];
  reorderSpaces.mockImplementation(async (ids: string[]) => {
    if (!(await new Promise<boolean>((resolve) => responders.push(resolve)))) throw new Error('503');
    stored = ids;
  });
  const { refresh, reorder } = useSpacesStore.getState();
  const listIds = () =>
    useSpacesStore
      .getState()
      .spaces.map(({ id }) => id)
      .join(' ');
  await refresh();

  const firstReorder = reorder(['b', 'a', 'c']);
  expect(listIds()).toBe('global b a c');
  await reorder(['a', 'b', 'c']);
  await refresh();
  responders[0]!(true);
  await vi.waitFor(() => expect(responders).toHaveLength(2));
  expect([listIds(), stored]).toEqual(['global a b c', ['b', 'a', 'c']]);
  responders[1]!(true);
  await firstReorder;
  expect([listIds(), stored]).toEqual(['global a b c', ['a', 'b', 'c']]);

  const secondReorder = reorder(['c', 'b', 'a']);
  responders[2]!(false);
  await expect(secondReorder).rejects.toThrow('503');
  expect(listIds()).toBe('global a b c');
});

test('a list requested before the spaces were reordered does not undo the order, even if the next request fails', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const spaces = (...ids: string[]) => ids.map((id) => ({ id }) as Space);
  const olderResponse = Promise.withResolvers<Space[]>();
  getSpaces.mockReset().mockResolvedValueOnce(spaces('a', 'b')).mockReturnValueOnce(olderResponse.promise);
  getSpaces.mockRejectedValueOnce(new TypeError('Network request failed'));
  getSpaces.mockResolvedValue(spaces('b', 'a'));
  reorderSpaces.mockReset();
  const { refresh, reorder } = useSpacesStore.getState();
  await refresh();
  const refreshing = refresh();
  await vi.waitFor(() => expect(getSpaces).toHaveBeenCalledTimes(2));
  await reorder(['b', 'a']);
  olderResponse.resolve(spaces('a', 'b'));
  await refreshing;
  expect(useSpacesStore.getState().spaces).toEqual(spaces('b', 'a'));
});
