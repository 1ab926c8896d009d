import { expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { useDeviceContactsStore } from './device-contacts-store';

const people = vi.hoisted(() => ({ getUnregisteredDeviceContacts: vi.fn() }));
vi.mock('./phone-book/people-to-invite', () => people);

test('a refresh that fails late does not affect the next one', async () => {
  signInNewUser();
  const olderResponse = Promise.withResolvers<object[]>();
  people.getUnregisteredDeviceContacts.mockReturnValueOnce(olderResponse.promise).mockResolvedValue([]);
  const { refresh } = useDeviceContactsStore.getState();
  const first = refresh();
  await refresh();
  olderResponse.reject(new TypeError('Network request failed'));
  await first;
  expect(useDeviceContactsStore.getState()).toMatchObject({ isLoaded: true, hasFailed: false });
});
