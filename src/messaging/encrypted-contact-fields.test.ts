import { expect, test, vi } from 'vitest';
import { decryptContactAlias } from '@/crypto/metadata';
import type { Contact } from '@/model/types/people';
import { getContactAliasCache } from '@/storage/contacts';
import { getLocalDb } from '@/storage/local-db';
import { signInNewUser } from '@/storage/test-fixtures';
import { decryptContacts } from './encrypted-contact-fields';

vi.mock('@/crypto/metadata');

test('an alias decrypted after its owner has signed out does not reach the next user', async () => {
  const contact = { id: 'boris', aliasCiphertext: 'sealed', aliasVersion: 1 } as Contact;
  signInNewUser();
  vi.mocked(decryptContactAlias).mockResolvedValueOnce('Боря');
  expect(await decryptContacts([contact])).toMatchObject([{ displayAlias: 'Боря' }]);
  expect(await getContactAliasCache('boris')).toMatchObject({ decryptedAlias: 'Боря' });

  signInNewUser();
  vi.mocked(decryptContactAlias).mockImplementationOnce(async () => {
    signInNewUser();
    return 'Боря';
  });
  await decryptContacts([contact]);
  expect(await getContactAliasCache('boris')).toBeNull();
});

test('a photo that exists only on the device is shown until the user removes it', async () => {
  signInNewUser();
  const db = await getLocalDb();
  await db.run("INSERT INTO local_contact_custom_photos VALUES ('boris', 'data:old')");
  const decrypt = (photoVersion: number) => decryptContacts([{ id: 'boris', photoVersion } as Contact]);
  expect(await decrypt(0)).toMatchObject([{ customPhotoUri: 'data:old' }]);
  expect(await decrypt(1)).toMatchObject([{ customPhotoUri: null }]);
});
