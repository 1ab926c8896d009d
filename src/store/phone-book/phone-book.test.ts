import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AddressBookPerson } from '@/platform/address-book-types';
import { signIn } from '../../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../../tests/helpers/server';

let server: TestServer;
let folder: string;
const ids: Record<string, string> = {};

const PHONES = { boris: '+79990000001', eva: '+79990000002', gleb: '+79990000003' };

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-phone-book-'));
  for (const [name, phone] of Object.entries(PHONES)) {
    ids[name] = (await server.createAccount({ displayName: name, phone })).userId;
  }
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

async function startApp(people: Partial<AddressBookPerson>[]) {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const { addressBook } = await import('@/platform/address-book.node');
  const setAddressBook = (entries: Partial<AddressBookPerson>[]) => {
    addressBook.people = entries.map((entry) => ({
      name: null,
      phones: [],
      photoUri: null,
      birthday: null,
      ...entry,
    }));
  };
  setAddressBook(people);
  const { useAuthStore } = await import('../auth-store');
  const { contactsStatus, useContactsStore } = await import('../contacts-store');
  const { useDeviceContactPhotoStore } = await import('../device-contact-photo-store');
  const { useAppLockStore } = await import('../app-lock-store');
  const { writeBytes } = await import('@/platform/files');
  const account = await server.createAccount();
  await useAuthStore.getState().login(account.email, account.password!);
  return {
    account,
    ...(await import('./import-contacts')),
    ...(await import('./people-to-invite')),
    contacts: () => useContactsStore.getState(),
    setContacts: useContactsStore.setState,
    contactsStatus: () => contactsStatus(useContactsStore.getState()),
    photos: () => useDeviceContactPhotoStore.getState().byUserId,
    lock: () => useAppLockStore.getState(),
    writeBytes,
    book: addressBook,
    setAddressBook,
  };
}

test('people in the address book become contacts, and keep the names and photos they already have', async () => {
  const app = await startApp([
    { name: ' Боря ', phones: ['8 999 000-00-01', '+7 999 000 00 01'], photoUri: 'content://1' },
    { name: 'Кто-то ещё', phones: [PHONES.boris] },
    { name: 'Ева из книги', phones: [PHONES.eva], photoUri: 'content://1' },
    { name: 'Глеб', phones: [PHONES.gleb] },
    { name: 'Короткий номер', phones: ['112'] },
    { phones: ['+79990000009'] },
  ]);
  await app.writeBytes('content://1', new Uint8Array([1, 2, 3]));
  await app.contacts().add(ids.eva!);
  await app.contacts().setAlias(ids.eva!, 'Евочка');
  await app.contacts().setCustomPhoto(ids.eva!, 'data:image/jpeg;base64,AAAA');
  await app.contacts().add(ids.gleb!);

  expect(await app.importDeviceContacts()).toEqual({
    matched: 1,
    alreadyContacts: 2,
    scannedDeviceContacts: 4,
    foundOnServer: 3,
    withPhoto: 2,
    photosSaved: 2,
  });
  const photo = 'data:image/jpeg;base64,AQID';
  expect(app.contacts().contactsById).toMatchObject({
    [ids.boris!]: { displayAlias: 'Боря', customPhotoUri: photo },
    [ids.eva!]: { displayAlias: 'Евочка', customPhotoUri: 'data:image/jpeg;base64,AAAA' },
    [ids.gleb!]: { displayAlias: 'Глеб' },
  });
  expect(app.photos()).toEqual({ [ids.boris!]: photo, [ids.eva!]: photo });

  app.setAddressBook([{ name: 'Боря', phones: [PHONES.boris] }]);
  expect(await app.importDeviceContacts()).toMatchObject({ matched: 0, alreadyContacts: 1 });
  expect(app.photos()).toEqual({});
});

test('the address book is imported once, and again after a change or a deletion of the imported contacts', async () => {
  const app = await startApp([{ name: 'Боря', phones: [PHONES.boris] }]);
  expect(await app.importChangedContacts()).toBe(1);
  expect(await app.importChangedContacts()).toBe(0);
  app.setAddressBook([
    { name: 'Боря', phones: [PHONES.boris] },
    { name: 'Ева', phones: [PHONES.eva] },
  ]);
  app.book.version += 1;
  expect(await app.importChangedContacts()).toBe(1);

  const { deleteImported } = await import('@/features/privacy/contact-privacy');
  const { getContactSyncSettings } = await import('@/storage/ui-state');
  const fetchMock = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('no network'));
  expect(await deleteImported()).toBe('Не удалось удалить импортированные контакты');
  expect(await getContactSyncSettings()).toMatchObject({ syncContactsEnabled: true });
  fetchMock.mockRestore();
  expect(await deleteImported()).toBe('Удалено контактов: 2');
  expect(await getContactSyncSettings()).toMatchObject({ syncContactsEnabled: false });
  expect(await app.importChangedContacts()).toBe(2);
});

test('the next import leaves out contacts that the user removed, and restores no names or photos they deleted', async () => {
  const app = await startApp([
    { name: 'Боря', phones: [PHONES.boris] },
    { name: 'Ева', phones: [PHONES.eva] },
    { name: 'Глеб', phones: [PHONES.gleb], photoUri: 'content://1' },
  ]);
  await app.writeBytes('content://1', new Uint8Array([1, 2, 3]));
  const importAgain = () => {
    app.book.version += 1;
    return app.importChangedContacts();
  };
  expect(await importAgain()).toBe(3);
  await app.contacts().remove(ids.boris!);
  const laptop = await signIn(server, app.account);
  await laptop.call('DELETE', `/contacts/${ids.eva}`);
  await app.contacts().setAlias(ids.gleb!, null);
  await app.contacts().setCustomPhoto(ids.gleb!, null);
  expect(await importAgain()).toBe(0);
  expect(app.contacts().contacts).toMatchObject([{ id: ids.gleb, displayAlias: null, customPhotoUri: null }]);

  // Added manually, Boris is a contact like any other. An import started by the user leaves no one out.
  await app.contacts().add(ids.boris!);
  expect(await importAgain()).toBe(0);
  expect(app.contacts().contactsById[ids.boris!]?.displayAlias).toBe('Боря');
  expect(await app.importDeviceContacts()).toMatchObject({ matched: 1, alreadyContacts: 2 });
  await app.undoImports();
  expect(await importAgain()).toBe(2);
});

test('a contact removed during an import stays removed', async () => {
  const app = await startApp([
    { name: 'Боря', phones: [PHONES.boris] },
    { name: 'Глеб', phones: [PHONES.gleb], photoUri: 'content://1' },
  ]);
  await app.writeBytes('content://1', new Uint8Array([1, 2, 3]));
  await app.contacts().add(ids.gleb!);
  const { add, remove } = app.contacts();
  app.setContacts({
    async add(userId, person) {
      await remove(ids.gleb!);
      return add(userId, person);
    },
  });
  expect(await app.importChangedContacts()).toBe(1);
  expect(app.contacts().contacts.map(({ id }) => id)).toEqual([ids.boris]);
  expect(app.photos()).toEqual({});
});

test('an import that loses its connection fails, and the next one adds the missing contacts', async () => {
  const app = await startApp([{ name: 'Боря', phones: [PHONES.boris] }]);
  const { add } = app.contacts();
  app.setContacts({ add: () => Promise.reject(new TypeError('Network request failed')) });
  const { runImportNow } = await import('@/features/privacy/contact-privacy');
  expect(await runImportNow()).toBe('Не удалось импортировать контакты');
  await expect(app.importChangedContacts()).rejects.toThrow();
  app.setContacts({ add });
  expect(await app.importChangedContacts()).toBe(1);
});

test('contacts that a parent has to approve first do not count as imported', async () => {
  const mother = await signIn(server);
  const child = await server.createAccount({ phone: '+79990000021', birthday: '2015-04-01' });
  await mother.call('POST', '/parental/children/link/request-code', { email: child.email });
  const code = await server.getMailedCode(child.email);
  await mother.call('POST', '/parental/children/link', { email: child.email, code });
  const app = await startApp([{ name: 'Лиза', phones: ['+79990000021'] }]);
  const { runImportNow } = await import('@/features/privacy/contact-privacy');
  expect(await runImportNow()).toMatch('запрос отправлен родителю');
  expect(app.contacts().contacts).toEqual([]);
});

test('an import before the contacts have loaded keeps the names given by the user', async () => {
  const app = await startApp([{ name: 'Боря', phones: [PHONES.boris] }]);
  await app.contacts().add(ids.boris!);
  await app.contacts().setAlias(ids.boris!, 'Борис Петрович');
  app.lock().enterDecoyMode();
  await expect(app.importDeviceContacts()).rejects.toThrow('no address book');
  await expect(app.getUnregisteredFromServerPhoneBook()).rejects.toThrow('Network request failed');
  app.lock().unlock(); // the contacts have to be loaded again
  expect(await app.importDeviceContacts()).toMatchObject({ matched: 0, alreadyContacts: 1 });
  expect(app.contacts().contactsById[ids.boris!]?.displayAlias).toBe('Борис Петрович');

  app.lock().enterDecoyMode();
  app.lock().unlock();
  const failNext = { count: 1, status: 503, method: 'GET', path: '/contacts' };
  await server.control('PATCH', '/switches', { failNext });
  await app.importDeviceContacts();
  expect(app.contacts().contactsById[ids.boris!]?.displayAlias).toBe('Борис Петрович');
});

test('people who are not registered yet can be invited, even from a device without the address book', async () => {
  const app = await startApp([
    { name: 'Боря', phones: ['+79990000011', PHONES.boris] },
    { name: 'Зоя', phones: ['+79990000012'], birthday: { day: 3, month: 4, year: null } },
    { name: 'Зоя', phones: ['+79990000013'] },
    { name: 'Яна', phones: ['+79990000013'] },
  ]);
  const zoya = { key: '79990000012', name: 'Зоя', phone: '+79990000012', photoUri: null };
  expect(await app.getUnregisteredDeviceContacts()).toMatchObject([
    { ...zoya, birthdayText: '3 мая' },
    { key: '79990000013', name: 'Зоя' },
    { key: expect.not.stringMatching(/^79990000013$/), name: 'Яна', phone: '+79990000013' },
  ]);
  await app.importDeviceContacts();
  expect(await app.getUnregisteredFromServerPhoneBook()).toEqual([{ ...zoya, birthdayText: null }]);
});

test('a failed lookup of people to invite is repeated once back online', async () => {
  const app = await startApp([{ name: 'Зоя', phones: ['+79990000014'] }]);
  const { useDeviceContactsStore } = await import('../device-contacts-store');
  const { setOnlineForTest } = await import('@/platform/network.node');
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Network request failed')));
  await useDeviceContactsStore.getState().refresh();
  expect(useDeviceContactsStore.getState()).toMatchObject({ entries: [], isLoaded: false });
  await app.contacts().refresh();
  expect(app.contactsStatus()).toBe('error');

  vi.unstubAllGlobals();
  setOnlineForTest(true);
  await vi.waitFor(() => expect(useDeviceContactsStore.getState()).toMatchObject({ isLoaded: true }));
  expect(useDeviceContactsStore.getState().entries).toMatchObject([{ name: 'Зоя' }]);
  await vi.waitFor(() => expect(app.contactsStatus()).toBe('success'));
});

test('names that cannot be decrypted yet do not count as an empty phone book', async () => {
  const app = await startApp([]);
  const otherDevice = await signIn(server, app.account);
  const entries = [{ phone: '79990000015', nameCiphertext: 'encrypted' }];
  await otherDevice.call('PUT', '/contacts/phonebook', { entries });
  await expect(app.getUnregisteredFromServerPhoneBook()).rejects.toThrow('key');
});
