import { expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAuthStore } from './auth-store';
import { useContactsStore } from './contacts-store';

test('refreshIfOld reloads the contacts only when loading them has failed, or they are old', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const ask = vi.fn(async () => Response.json({ contacts: [] }));
  vi.stubGlobal('fetch', ask.mockRejectedValueOnce(new TypeError('Network request failed')));
  const openContacts = () => useContactsStore.getState().refreshIfStale();
  await openContacts();
  expect(useContactsStore.getState().hasFailed).toBe(true);
  for (let visit = 0; visit < 3; visit += 1) await openContacts();
  expect(ask).toHaveBeenCalledTimes(2);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  await openContacts();
  expect(ask).toHaveBeenCalledTimes(3);
  ask.mockRejectedValueOnce(new TypeError('Network request failed'));
  await useContactsStore.getState().refresh(); // another device has changed a contact
  await openContacts();
  expect(ask).toHaveBeenCalledTimes(5);
});
