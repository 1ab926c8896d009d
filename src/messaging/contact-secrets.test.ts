import { expect, test, vi } from 'vitest';
import { decryptContactAlias } from '@/crypto/metadata';
import type { Contact } from '@/model/types/people';
import { getContactAliasCache } from '@/storage/contacts';
import { getLocalDb } from '@/storage/local-db';
import { signInSomebodyNew } from '@/storage/test-records';
import { openContacts } from './contact-secrets';

vi.mock('@/crypto/metadata');

test('an alias decrypted after its owner has signed out does not reach the next user', async () => {
  const contact = { id: 'boris', aliasCiphertext: 'sealed', aliasVersion: 1 } as Contact;
  signInSomebodyNew();
  vi.mocked(decryptContactAlias).mockResolvedValueOnce('Боря');
  expect(await openContacts([contact])).toMatchObject([{ displayAlias: 'Боря' }]);
  expect(await getContactAliasCache('boris')).toMatchObject({ decryptedAlias: 'Боря' });

  signInSomebodyNew();
  vi.mocked(decryptContactAlias).mockImplementationOnce(async () => {
    signInSomebodyNew();
    return 'Боря';
  });
  await openContacts([contact]);
  expect(await getContactAliasCache('boris')).toBeNull();
});

test('a photo that exists only on the device is shown until the user removes it', async () => {
  signInSomebodyNew();
  const db = await getLocalDb();
  await db.run("INSERT INTO local_contact_custom_photos VALUES ('boris', 'data:old')");
  const open = (photoVersion: number) => openContacts([{ id: 'boris', photoVersion } as Contact]);
  expect(await open(0)).toMatchObject([{ customPhotoUri: 'data:old' }]);
  expect(await open(1)).toMatchObject([{ customPhotoUri: null }]);
});
