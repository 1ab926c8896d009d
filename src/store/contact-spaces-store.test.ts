import { expect, test, vi } from 'vitest';
import { useContactSpacesStore } from './contact-spaces-store';

const api = vi.hoisted(() => ({ getSpaceMembers: vi.fn() }));
vi.mock('@/api/spaces-api', () => api);
vi.mock('@/storage/ui-state', () => ({
  getSavedContactSpaces: async () => null,
  saveContactSpaces: async () => {},
}));

test('a space that is new stays, however late the answer from before it comes', async () => {
  const before = Promise.withResolvers<object[]>();
  api.getSpaceMembers.mockReturnValueOnce(before.promise).mockResolvedValue([{ userId: 'anna' }]);
  const { refresh } = useContactSpacesStore.getState();
  const first = refresh(['home']);
  await vi.waitFor(() => expect(api.getSpaceMembers).toHaveBeenCalled());
  await refresh(['home', 'work']);
  before.resolve([{ userId: 'anna' }]);
  await first;
  expect(useContactSpacesStore.getState().byUserId).toEqual({ anna: ['home', 'work'] });
});
