import { expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAuthStore } from './auth-store';
import { useContactsStore } from './contacts-store';

test('refreshIfStale reloads the contacts only when loading them has failed, or they are old', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const fetchMock = vi.fn(async () => Response.json({ contacts: [] }));
  vi.stubGlobal('fetch', fetchMock.mockRejectedValueOnce(new TypeError('Network request failed')));
  const openContacts = () => useContactsStore.getState().refreshIfStale();
  await openContacts();
  expect(useContactsStore.getState().hasFailed).toBe(true);
  for (let visit = 0; visit < 3; visit += 1) await openContacts();
  expect(fetchMock).toHaveBeenCalledTimes(2);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  await openContacts();
  expect(fetchMock).toHaveBeenCalledTimes(3);
  fetchMock.mockRejectedValueOnce(new TypeError('Network request failed'));
  await useContactsStore.getState().refresh(); // another device has changed a contact
  await openContacts();
  expect(fetchMock).toHaveBeenCalledTimes(5);
});
