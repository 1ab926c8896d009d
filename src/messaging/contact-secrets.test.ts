import { expect, test, vi } from 'vitest';
import { decryptContactAlias } from '@/crypto/metadata';
import type { Contact } from '@/model/types/people';
import { getContactAliasCache } from '@/storage/contacts';
import { signInSomebodyNew } from '@/storage/test-records';
import { openContacts } from './contact-secrets';

vi.mock('@/crypto/metadata');

test('a name that is opened after its owner has signed out does not reach the next person', async () => {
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
