import { expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { useDeviceContactsStore } from './device-contacts-store';

const people = vi.hoisted(() => ({ getUnregisteredDeviceContacts: vi.fn() }));
vi.mock('./phone-book/people-to-invite', () => people);

test('a refresh that fails late does not affect the next one', async () => {
  signInNewUser();
  const before = Promise.withResolvers<object[]>();
  people.getUnregisteredDeviceContacts.mockReturnValueOnce(before.promise).mockResolvedValue([]);
  const { refresh } = useDeviceContactsStore.getState();
  const first = refresh();
  await refresh();
  before.reject(new TypeError('Network request failed'));
  await first;
  expect(useDeviceContactsStore.getState()).toMatchObject({ isLoaded: true, hasFailed: false });
});
