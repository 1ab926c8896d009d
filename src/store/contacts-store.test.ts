import { expect, test, vi } from 'vitest';
import { getAccountKey } from '@/crypto/account-key';
import { decryptContactAlias, decryptContactNote, encryptContactNote } from '@/crypto/metadata';
import type { Contact } from '@/model/types/people';
import { isBackgroundConnection } from '@/session/realtime';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import * as storage from '@/storage/contacts';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAuthStore } from './auth-store';
import { useContactsStore } from './contacts-store';

vi.mock('@/crypto/account-key');
vi.mock('@/crypto/metadata');
vi.mock('@/session/realtime');

test('notes that use a former account key are encrypted again, but never in the older format', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const seal = (kid: string) => JSON.stringify({ f: 'a2', v: 1, kid, n: 'n', c: 'c' });
  vi.mocked(getAccountKey).mockResolvedValue({ keyVersion: 2, kid: 'current', key: new Uint8Array(32) });
  vi.mocked(decryptContactNote).mockResolvedValue('Код сейфа 4711');
  vi.mocked(encryptContactNote).mockResolvedValueOnce('older format').mockResolvedValue(seal('current'));
  const contacts = ['boris', 'vera'].map((id) => ({ id, noteCiphertext: seal('former'), noteVersion: 1 }));
  const fetchMock = vi.fn(async (_url: string, _request?: RequestInit) => Response.json({ contacts }));
  vi.stubGlobal('fetch', fetchMock);
  await useContactsStore.getState().refresh();
  const listSentNotes = () =>
    fetchMock.mock.calls.flatMap(([url, request]) => (url.endsWith('/note') ? request?.body : []));
  await expect.poll(listSentNotes).toEqual([JSON.stringify({ noteCiphertext: seal('current') })]);
});

test('a contact that another device has removed and added again has its new alias', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  vi.mocked(decryptContactAlias).mockImplementation(async (_id, ciphertext) => `decrypted ${ciphertext}`);
  for (const aliasCiphertext of ['first', 'second']) {
    const contacts = [{ id: 'boris', aliasCiphertext, aliasVersion: 1 }];
    vi.stubGlobal('fetch', async () => Response.json({ contacts }));
    await useContactsStore.getState().refresh();
  }
  expect(useContactsStore.getState().contactsById.boris?.displayAlias).toBe('decrypted second');
});

test('the new alias appears even if its key arrives only after the next refresh', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  let keys = ['first'];
  vi.mocked(decryptContactAlias).mockImplementation(async (_id, ciphertext) =>
    keys.includes(ciphertext) ? `decrypted ${ciphertext}` : null,
  );
  const refreshWith = async (aliasCiphertext: string) => {
    const contacts = [{ id: 'boris', aliasCiphertext, aliasVersion: 1 }];
    vi.stubGlobal('fetch', async () => Response.json({ contacts }));
    await useContactsStore.getState().refresh();
    return useContactsStore.getState().contactsById.boris?.displayAlias;
  };
  await refreshWith('first');
  expect(await refreshWith('second')).toBe('decrypted first');
  keys = ['first', 'second'];
  expect(await refreshWith('second')).toBe('decrypted second');
});

test('the contacts, which may be thousands, are read from the device only once', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  vi.stubGlobal('fetch', async () => Response.json({ contacts: [{ id: 'boris' }] }));
  await storage.upsertLocalContacts([{ id: 'boris', email: '' } as Contact]);
  const readContacts = vi.spyOn(storage, 'listLocalContacts');
  await useContactsStore.getState().loadLocalFirst();
  await useContactsStore.getState().refresh();
  expect(readContacts).toHaveBeenCalledTimes(1);
});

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

test('contacts who change their own name appear with the new one', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  let displayName = 'Борис';
  vi.stubGlobal('fetch', async () => Response.json({ contacts: [{ id: 'boris', displayName }] }));
  await useContactsStore.getState().refresh();
  displayName = 'Боря';
  emitServerEvent('person.changed', { userId: 'boris' });
  await expect.poll(() => useContactsStore.getState().contactsById.boris?.displayName).toBe('Боря');
});

test('leaving the app does not reload the contacts, although it opens a new connection', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const fetchMock = vi.fn(async (_url: string) => Response.json({ contacts: [] }));
  vi.stubGlobal('fetch', fetchMock);
  await useContactsStore.getState().refresh();
  vi.mocked(isBackgroundConnection).mockReturnValueOnce(true);
  emitChannelEvent('connected', undefined);
  await useContactsStore.getState().refresh(); // responds after any other request
  expect(fetchMock.mock.calls.filter(([url]) => url.endsWith('/contacts'))).toHaveLength(2);
});
