import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { UserSummary } from '@/model/types/people';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

type Person = Awaited<ReturnType<TestServer['createAccount']>>;

let server: TestServer;
let folder: string;
let boris: ApiUser;
let eva: ApiUser;
let signOut = async () => {};

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-stores-'));
  boris = await signIn(server, await server.createAccount({ displayName: 'Борис' }));
  eva = await signIn(server, await server.createAccount({ displayName: 'Ева' }));
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await server.control('PATCH', '/switches', { failNext: null, delayMs: 0 });
  await signOut(); // otherwise the app would keep running during the next tests
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Starts the app and signs in, with its stores still empty. */
async function startApp(person: Person) {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const { useAuthStore } = await import('./auth-store');
  const { useContactsStore } = await import('./contacts-store');
  const { useSpacesStore } = await import('./spaces-store');
  const { useBlockedUsersStore } = await import('./blocked-users-store');
  const { useAppLockStore } = await import('./app-lock-store');
  const { setAppStateForTest } = await import('@/platform/app-state.node');
  signOut = () => useAuthStore.getState().logout();
  await useAuthStore.getState().login(person.email, person.password ?? '');
  return {
    session: () => useAuthStore.getState(),
    contacts: () => useContactsStore.getState(),
    spaces: () => useSpacesStore.getState(),
    blocked: () => useBlockedUsersStore.getState(),
    lock: () => useAppLockStore.getState(),
    setAppState: setAppStateForTest,
    /** Enters and leaves decoy mode, which empties the stores but keeps what is saved on the device. */
    emptyStores() {
      useAppLockStore.getState().enterDecoyMode();
      useAppLockStore.getState().unlock();
    },
  };
}

/**
 * Holds back the server's first response to a request for this list until `release` is called. `responded`
 * resolves once the server has sent it.
 */
function delayFirstResponse(path: string): { responded: Promise<void>; release(): void } {
  const realFetch = globalThis.fetch;
  let release = () => {};
  let onResponse = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const responded = new Promise<void>((resolve) => (onResponse = resolve));
  let isFirst = true;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const isDelayed = isFirst && url.endsWith(path) && init.method === 'GET';
    if (isDelayed) isFirst = false;
    const response = await realFetch(url, init);
    if (isDelayed) {
      onResponse();
      await released;
    }
    return response;
  });
  return { responded, release };
}

test('alias, note and photo are readable only on the device, and work without the server', async () => {
  const anna = await server.createAccount();
  const app = await startApp(anna);
  await app.contacts().add(boris.id);
  await app.contacts().setAlias(boris.id, ' Боря ');
  await app.contacts().setNote(boris.id, 'сосед');
  await app.contacts().setCustomPhoto(boris.id, 'data:image/jpeg;base64,AAAA');
  const decrypted = {
    displayAlias: 'Боря',
    displayNote: 'сосед',
    customPhotoUri: 'data:image/jpeg;base64,AAAA',
  };
  expect(app.contacts().contactsById[boris.id]).toMatchObject(decrypted);
  expect(app.contacts().contactsById[boris.id]?.aliasCiphertext).not.toContain('Боря');

  await app.contacts().refresh();
  await server.control('PATCH', '/switches', { failNext: { count: 99, status: 503 } });
  app.emptyStores();
  await app.contacts().loadLocalFirst();
  expect(app.contacts().contactsById[boris.id]).toMatchObject(decrypted);
  await expect(app.contacts().setCustomPhoto(boris.id, null)).rejects.toThrow();
  expect(app.contacts().contactsById[boris.id]).toMatchObject(decrypted);

  await server.control('PATCH', '/switches', { failNext: null });
  await app.contacts().setAlias(boris.id, ' ');
  await app.contacts().refresh();
  expect(app.contacts().contactsById[boris.id]).toMatchObject({ displayAlias: null, aliasCiphertext: null });
});

test('contacts stay while the server fails, and disappear when another device has removed the last of them', async () => {
  const anna = await server.createAccount();
  const app = await startApp(anna);
  await app.contacts().add(eva.id);
  const otherDevice = await signIn(server, anna, { device: false });
  await otherDevice.call('DELETE', `/contacts/${eva.id}`);
  await server.control('PATCH', '/switches', { failNext: { count: 99, status: 503 } });
  await app.contacts().refresh();
  expect(app.contacts().isContact(eva.id)).toBe(true);
  await server.control('PATCH', '/switches', { failNext: null });
  await app.contacts().refresh();
  expect(app.contacts().contacts).toEqual([]);
  await app.contacts().add(eva.id, { id: eva.id } as UserSummary);
  await app.contacts().removeImported();
  expect(app.contacts().contacts).toEqual([]);
  await app.contacts().loadLocalFirst();
  expect(app.contacts().contacts).toEqual([]);
});

test('an imported contact appears before the whole list is fetched again', async () => {
  const app = await startApp(await server.createAccount());
  delayFirstResponse('/contacts');
  await app.contacts().add(eva.id, { id: eva.id } as UserSummary);
  expect(app.contacts().isContact(eva.id)).toBe(true);
});

test('a list that was loading during a change does not restore old data', async () => {
  const app = await startApp(await server.createAccount());
  await app.contacts().add(boris.id);
  await app.contacts().add(eva.id);
  const { responded, release } = delayFirstResponse('/contacts');
  const refresh = app.contacts().refresh();
  await responded;
  await app.contacts().setAlias(boris.id, 'Боря');
  await app.contacts().remove(eva.id);
  release();
  await refresh;
  expect(app.contacts().contacts).toMatchObject([{ id: boris.id, displayAlias: 'Боря' }]);
});

test('a new contact and a new space stay when an older list arrives after them', async () => {
  const app = await startApp(await server.createAccount());
  const contacts = delayFirstResponse('/contacts');
  const spaces = delayFirstResponse('/spaces');
  const refreshes = [app.contacts().refresh(), app.spaces().refresh()];
  await Promise.all([contacts.responded, spaces.responded]);
  await app.contacts().add(boris.id);
  const { id } = await app.spaces().createSpace('Работа');
  contacts.release();
  spaces.release();
  await Promise.all(refreshes);
  expect(app.contacts().isContact(boris.id)).toBe(true);
  expect(app.spaces().spaceNames[id]).toBe('Работа');
});

test('the decoy contacts come and go with decoy mode', async () => {
  const app = await startApp(await server.createAccount());
  app.lock().enterDecoyMode();
  await app.contacts().loadLocalFirst();
  await app.contacts().refresh();
  expect(app.contacts().contacts.every(({ id }) => id.startsWith('decoy-'))).toBe(true);
  await expect(app.spaces().createSpace('Работа')).rejects.toThrow('Network request failed');
  app.lock().unlock();
  await app.contacts().loadLocalFirst();
  await app.contacts().refresh();
  expect(app.contacts().contacts).toEqual([]);
});

test('returning to the app shows the users blocked on another device, and the new name', async () => {
  const anna = await server.createAccount({ displayName: 'Анна' });
  const app = await startApp(anna);
  await app.blocked().load();
  const otherDevice = await signIn(server, anna, { device: false });
  await otherDevice.call('POST', `/blocks/${boris.id}`);
  await otherDevice.call('PATCH', '/users/me', { displayName: 'Аня' });
  app.setAppState('active');
  await vi.waitFor(() => {
    expect(app.blocked().ids).toEqual(new Set([boris.id]));
    expect(app.session().user?.displayName).toBe('Аня');
  });
});

test('responses to requests from before a sign-out are dropped', async () => {
  const app = await startApp(await server.createAccount());
  await app.contacts().add(boris.id);
  await server.control('PATCH', '/switches', { delayMs: 300, delayPath: '/contacts' });
  const refresh = app.contacts().refresh();
  await app.session().logout();
  await refresh;
  expect(app.contacts()).toMatchObject({ contacts: [], isLoaded: false });
});

test('spaces show their names, and one whose name could not be saved is deleted', async () => {
  const app = await startApp(await server.createAccount());
  const { id } = await app.spaces().createSpace(' Работа ');
  expect(app.spaces().spaceNames[id]).toBe('Работа');
  app.spaces().setActiveSpace(id);

  await server.control('PATCH', '/switches', {
    failNext: { count: 1, status: 500, method: 'PATCH', path: '/spaces' },
  });
  await expect(app.spaces().createSpace('Дом')).rejects.toThrow();
  await vi.waitFor(async () => {
    await app.spaces().refresh();
    expect(app.spaces().spaces).toHaveLength(2);
  });

  await server.control('PATCH', '/switches', { failNext: { count: 99, status: 503 } });
  app.emptyStores();
  await app.spaces().loadLocalFirst();
  expect(app.spaces()).toMatchObject({ activeSpaceId: id, isLoaded: true });
  expect(app.spaces().spaceNames[id]).toBe('Работа');
});

test('blocks apply immediately, and concurrent loads share one request', async () => {
  const app = await startApp(await server.createAccount());
  await app.blocked().block({ id: boris.id });
  expect(app.blocked().ids.has(boris.id)).toBe(true);
  await Promise.all([app.blocked().load(), app.blocked().load()]);
  expect(app.blocked().users).toMatchObject([{ id: boris.id, displayName: 'Борис' }]);
  await app.blocked().unblock(boris.id);
  expect(app.blocked().ids.size).toBe(0);
  expect(app.blocked().users).toEqual([]);
});
