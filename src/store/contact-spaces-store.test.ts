import { expect, test, vi } from 'vitest';
import { isSpaceKnown, useContactSpacesStore } from './contact-spaces-store';

const api = vi.hoisted(() => ({ getSpaceMembers: vi.fn() }));
vi.mock('@/api/spaces-api', () => api);
const device = vi.hoisted(() => ({ getSavedContactSpaces: async () => null, saveContactSpaces: vi.fn() }));
vi.mock('@/storage/ui-state', () => device);

test('a space whose members failed to load does not count as empty, and its known members are kept', async () => {
  const { refresh } = useContactSpacesStore.getState();
  const listKnownSpaces = () =>
    ['home', 'work'].filter((id) => isSpaceKnown(useContactSpacesStore.getState().byUserId, id));
  const networkError = new TypeError('Failed to fetch');
  api.getSpaceMembers.mockRejectedValue(networkError);
  await expect(refresh(['home', 'work'])).rejects.toBe(networkError);
  expect([listKnownSpaces(), device.saveContactSpaces.mock.calls]).toEqual([[], []]);
  api.getSpaceMembers.mockImplementation(async (id) => {
    if (id === 'work') throw networkError;
    return [{ userId: 'me' }];
  });
  await expect(refresh(['home', 'work'])).rejects.toBe(networkError);
  expect(listKnownSpaces()).toEqual(['home']);
  api.getSpaceMembers.mockReset().mockRejectedValue(networkError);
  await expect(refresh(['home', 'work'])).rejects.toBe(networkError);
  expect(listKnownSpaces()).toEqual(['home']);
});

test('a new space is kept, even if an earlier response arrives late', async () => {
  const olderResponse = Promise.withResolvers<object[]>();
  api.getSpaceMembers.mockReturnValueOnce(olderResponse.promise).mockResolvedValue([{ userId: 'anna' }]);
  const { refresh } = useContactSpacesStore.getState();
  const first = refresh(['home']);
  await vi.waitFor(() => expect(api.getSpaceMembers).toHaveBeenCalled());
  await refresh(['home', 'work']);
  olderResponse.resolve([{ userId: 'anna' }]);
  await first;
  expect(useContactSpacesStore.getState().byUserId).toEqual({ anna: ['home', 'work'] });
});
