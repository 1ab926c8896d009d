import { afterEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { clearPhoneBook, removeContact, removeImportedContacts } from './contacts-api';

afterEach(() => {
  setDecoyMode(false);
  vi.restoreAllMocks();
});

test.each([
  ['a contact', () => removeContact('anna')],
  ['imported contacts', removeImportedContacts],
  ['the phone book', clearPhoneBook],
])('%s cannot be deleted behind the decoy PIN', async (_what, remove) => {
  const send = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('{}'));
  setDecoyMode(true);
  await expect(remove()).rejects.toThrow('Network request failed');
  expect(send).not.toHaveBeenCalled();
});
