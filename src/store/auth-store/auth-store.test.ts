import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { request, signIn } from '../../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../../tests/helpers/server';
import { asDataUri, createSolidWebp } from '../../../tests/helpers/solid-image';

type Person = Awaited<ReturnType<TestServer['createAccount']>>;
type App = Awaited<ReturnType<typeof startApp>>;

let server: TestServer;
let folder: string;

const setSwitches = (changes: object) => server.control('PATCH', '/switches', changes);

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-session-'));
});
afterEach(() => setSwitches({ failNext: null }));
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Starts the app as a new process, with the secure store that the previous one left. */
async function startApp(entries: Record<string, string> = {}) {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const vault = await import('@/session/secure-vault');
  for (const [name, value] of Object.entries(entries)) await vault.secureVault.setItem(name, value);
  const { getActiveAccountScope, onAccountScopeChange } = await import('@/core/account-scope');
  const { apiClient, refreshAccessTokenNow } = await import('@/session/api-client');
  const { drawer } = await import('@/platform/notifications.node');
  const { getThisDeviceId } = await import('@/api/auth-service');
  const { queueChatKeyBackup } = await import('@/crypto/key-backup');
  const { hasSessionPasswordKey } = await import('@/crypto/password-keys');
  const { useAppLockStore } = await import('../app-lock-store');
  const { usePresenceStore } = await import('../presence-store');
  const { useThemeStore } = await import('../theme-store');
  const { hydrateSessionForHeadless, useAuthStore } = await import('.');
  return {
    apiClient,
    refreshAccessTokenNow,
    drawer,
    getThisDeviceId,
    hasSessionPasswordKey,
    hydrateSessionForHeadless,
    scope: getActiveAccountScope,
    session: () => useAuthStore.getState(),
    lock: () => useAppLockStore.getState(),
    queueChatKeyBackup,
    watchSession: useAuthStore.subscribe,
    watchScope: onAccountScopeChange,
    isDiscoverable: () => useThemeStore.getState().discoverEnabled,
    isConnected: () => usePresenceStore.getState().isSocketConnected,
    async allEntries() {
      const names = Object.values(vault.SecureVaultKeys);
      const values = await Promise.all(names.map(vault.secureVault.getItem));
      return Object.fromEntries(
        names.flatMap((name, index) => (values[index] ? [[name, values[index]]] : [])),
      ) as Record<string, string>;
    },
    async entries() {
      const names = ['access_token', 'refresh_token', 'cached_user', 'last_known_display_name'];
      const values = await Promise.all(names.map(vault.secureVault.getItem));
      return Object.fromEntries(
        names.flatMap((name, index) => (values[index] ? [[name, values[index]]] : [])),
      );
    },
  };
}

/** Resolves once the sign-in has its final tokens, which name the device. */
async function signInApp(person: Person) {
  const app = await startApp();
  await app.session().login(person.email, person.password ?? '');
  await vi.waitFor(async () => {
    const payload = (await app.entries()).access_token?.split('.')[1] ?? '';
    expect(JSON.parse(Buffer.from(payload, 'base64url').toString()).did).toBeTruthy();
  });
  app.drawer.set('1', { title: 'Соня', body: 'Ты где?' });
  return app;
}

async function signInAgain(app: App, { email, password }: Person) {
  await app.session().login(email, password ?? '');
  await vi.waitFor(async () => expect(await app.getThisDeviceId()).toBeTruthy());
}

/** Lists the devices that the account is signed in on, as the app's own session sees them. */
async function listDevices(app: App) {
  type Device = { id: string; isCurrent: boolean };
  const { devices } = await app.apiClient.get<{ devices: Device[] }>('/devices/me/sessions', { auth: true });
  return devices.map(({ id, isCurrent }) => ({ id, isCurrent }));
}

async function expectSignedOut(app: App) {
  await vi.waitFor(() => expect(app.session()).toMatchObject({ status: 'unauthenticated', user: null }));
  expect(Object.keys(await app.entries())).toEqual(['last_known_display_name']);
  expect([app.scope(), app.hasSessionPasswordKey(), app.isConnected()]).toEqual([null, false, false]);
  // A reply typed into a remaining notification would be sent by the next user.
  expect(app.drawer.size).toBe(0);
}

test('a user stays signed in, even while the server is unreachable', async () => {
  const anna = await server.createAccount({ displayName: 'Анна Белова' });
  const app = await signInApp(anna);
  await vi.waitFor(() => expect(app.isConnected()).toBe(true));
  const storedEntries = await app.entries();
  expect(storedEntries.last_known_display_name).toBe('Анна');

  await setSwitches({ failNext: { count: 99, status: 503 } });
  const restartedApp = await startApp({ ...storedEntries, access_token: 'expired' });
  await restartedApp.session().bootstrap();
  expect(restartedApp.session()).toMatchObject({
    status: 'authenticated',
    user: { displayName: 'Анна Белова' },
  });
  // The token is rejected and cannot be refreshed right now, which is no reason to sign the user out.
  await expect(restartedApp.apiClient.get('/auth/me', { auth: true })).rejects.toBeTruthy();
  await setSwitches({ failNext: null });
  await restartedApp.apiClient.get('/auth/me', { auth: true });
  expect(restartedApp.session().status).toBe('authenticated');
  expect((await restartedApp.entries()).access_token).not.toBe('expired');
  await restartedApp.session().logout();
});

test('a token that cannot be refreshed right now does not end the session, even during a second attempt', async () => {
  const anna = await server.createAccount();
  const storedEntries = await (await signInApp(anna)).entries();
  await setSwitches({ failNext: { count: 99, status: 503, path: '/auth/refresh' } });
  const app = await startApp({ ...storedEntries, access_token: 'expired' });
  const { fetch } = globalThis;
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  let secondAttempt: Promise<boolean> | undefined;
  vi.stubGlobal('fetch', async (...fetchArgs: Parameters<typeof fetch>) => {
    const response = await fetch(...fetchArgs);
    if (secondAttempt) await pause(100);
    if (!String(fetchArgs[0]).endsWith('/auth/me')) return response;
    const readBody = response.json.bind(response);
    // Starts another refresh while the app reads this response, and keeps it in flight beyond that.
    response.json = async () => {
      secondAttempt ??= app.refreshAccessTokenNow();
      await pause(20);
      return readBody();
    };
    return response;
  });
  await app.session().bootstrap();
  await vi.waitFor(() => expect(secondAttempt).toBeDefined());
  await secondAttempt;
  expect(app.session().status).toBe('authenticated');
  vi.unstubAllGlobals();
  await setSwitches({ failNext: null });
  await app.session().logout();
});

test('a full phone does not use tokens that it cannot store, and deletes a download to make room for them', async () => {
  const anna = await server.createAccount();
  const storedEntries: Record<string, string> = {
    ...(await (await signInApp(anna)).entries()),
    access_token: 'expired',
  };
  const film = 'attachments/film.mp4';
  vi.doMock('@/platform/secure-store', async (original) => {
    const store = await original<typeof import('@/platform/secure-store')>();
    const { retryAfterStorageCleanup } = await import('@/platform/storage-cleanup');
    const { findStoredFile } = await import('@/platform/stored-files');
    const write = async (name: string, value: string) => {
      if (findStoredFile(film)) throw new Error('Caused by: No space left on the device');
      await store.setItem(name, value);
    };
    return {
      ...store,
      setItem: (name: string, value: string) => retryAfterStorageCleanup(() => write(name, value)),
    };
  });
  const app = await startApp(storedEntries);
  vi.doUnmock('@/platform/secure-store');
  await import('../attachment-transfer-store');
  const { setFullDeviceHandler } = await import('@/storage/full-device');
  const { retainUrl } = await import('@/platform/retained-urls');
  const files = await import('@/platform/stored-files');
  const onDeviceFull = vi.fn();
  setFullDeviceHandler(onDeviceFull);
  await (await files.openStoredFile(film)).write(0, new Uint8Array(9));
  const releaseFilm = retainUrl(files.getStoredFileUriSync(film)!); // a file in use is not deleted
  await app.session().bootstrap();
  await expect(app.apiClient.get('/auth/me', { auth: true })).rejects.toMatchObject({ status: 401 });
  expect(app.session().status).toBe('authenticated');
  expect(await app.entries()).toEqual(storedEntries);
  expect(onDeviceFull).toHaveBeenCalledOnce();

  releaseFilm();
  await app.apiClient.get('/auth/me', { auth: true });
  expect(files.findStoredFile(film)).toBeNull();
  expect((await app.entries()).refresh_token).not.toBe(storedEntries.refresh_token);
  await app.session().logout();
});

test('the stored tokens and profile never belong to different users, even when the profile does not fit', async () => {
  const previousEntries = await (await signInApp(await server.createAccount())).entries();
  let isFull = false;
  vi.doMock('@/platform/secure-store', async (original) => {
    const store = await original<typeof import('@/platform/secure-store')>();
    const setItem = async (name: string, value: string) => {
      if (isFull && name === 'cached_user') throw new Error('No space left on the device');
      await store.setItem(name, value);
    };
    return { ...store, setItem };
  });
  // As after a sign-out that a full phone could not finish.
  const app = await startApp({ cached_user: previousEntries.cached_user! });
  isFull = true;
  const boris = await server.createAccount();
  await app.session().login(boris.email, boris.password ?? '');
  expect(app.session().user?.email).toBe(boris.email);
  const storedEntries = await app.entries();
  expect(storedEntries).toMatchObject({ access_token: expect.any(String) });
  expect(storedEntries).not.toHaveProperty('cached_user');

  isFull = false;
  const restartedApp = await startApp(storedEntries);
  vi.doUnmock('@/platform/secure-store');
  await restartedApp.session().bootstrap();
  expect(restartedApp.session().user?.email).toBe(boris.email);
  await restartedApp.session().logout();
});

test('a profile whose avatar does not fit is stored without it, because the next start may be offline', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna);
  await otherDevice.call('PATCH', '/users/me', { avatar: asDataUri(createSolidWebp(9)) });
  vi.doMock('@/platform/secure-store', async (original) => {
    const store = await original<typeof import('@/platform/secure-store')>();
    const setItem = async (name: string, value: string) => {
      if (value.includes('data:image')) throw new Error('No space left on the device');
      await store.setItem(name, value);
    };
    return { ...store, setItem };
  });
  const app = await startApp();
  vi.doUnmock('@/platform/secure-store');
  await app.session().login(anna.email, anna.password ?? '');
  expect(app.session().user?.avatar).toMatch('data:image');
  const { cached_user: cachedUser = '{}' } = await app.entries();
  expect(JSON.parse(cachedUser)).toMatchObject({ id: app.session().user?.id, avatar: null });
  await app.session().logout();
});

test.each(['/auth/refresh', '/devices/prekeys'])(
  'calls and push notifications reach a new device even if %s fails at first',
  async (path) => {
    const anna = await server.createAccount();
    vi.doMock('@/platform/notifications', async (original) => ({
      ...(await original<object>()),
      getDevicePushToken: async () => ({ type: 'fcm', token: anna.email }),
    }));
    const app = await startApp();
    vi.doUnmock('@/platform/notifications');
    await setSwitches({ failNext: { count: 1, status: 503, path } });
    await app.session().login(anna.email, anna.password ?? '');
    await vi.waitFor(async () => {
      const channels = [...server.core.events.connections].filter(({ userId }) => userId === anna.userId);
      const pushed = server.core.db.all('SELECT deviceId FROM push_tokens WHERE token = ?', anna.email);
      const device = { deviceId: (await app.getThisDeviceId()) ?? 'none' };
      expect([channels, pushed]).toMatchObject([[device], [device]]);
    });
    await app.session().logout();
  },
);

test('signing out ends the device’s session and leaves none of the user’s data behind', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const deviceId = await app.getThisDeviceId();
  await app.session().logout();
  await expectSignedOut(app);
  const otherDevice = await signIn(server, anna);
  const { body } = await otherDevice.call('GET', '/devices/me/sessions');
  expect(body.devices.map(({ id }: { id: string }) => id)).not.toContain(deviceId);
});

test('a device that was removed elsewhere signs out automatically and registers as a new one', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  await vi.waitFor(() => expect(app.isConnected()).toBe(true));
  const deviceId = await app.getThisDeviceId();
  const otherDevice = await signIn(server, anna);
  expect((await otherDevice.call('DELETE', `/devices/${deviceId}`)).status).toBe(204);
  await expectSignedOut(app);
  await app.session().login(anna.email, anna.password ?? '');
  await vi.waitFor(async () => expect(await app.getThisDeviceId()).toBeTruthy());
  expect(await app.getThisDeviceId()).not.toBe(deviceId);
  await app.session().logout();
});

test.each([
  ['is still valid', (token: string) => token],
  ['has expired', () => 'expired'],
])('a banned user is signed out at the next start when the token %s', async (_title, getToken) => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const storedEntries = await app.entries();
  server.core.db.run('UPDATE accounts SET bannedAt = ? WHERE id = ?', new Date().toISOString(), anna.userId);
  const restartedApp = await startApp({
    ...storedEntries,
    access_token: getToken(storedEntries.access_token ?? ''),
  });
  await restartedApp.session().bootstrap();
  expect(restartedApp.session().status).toBe('authenticated'); // until the server has responded
  await expectSignedOut(restartedApp);
  await app.session().logout();
});

test.each([
  ['keeps its registration', false],
  ['is registered again if it was removed in the meantime', true],
])('after an offline sign-out the device %s', async (_title, isRemoved) => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const deviceId = await app.getThisDeviceId();
  await setSwitches({ failNext: { count: 99, status: 503 } });
  await app.session().logout();
  await setSwitches({ failNext: null });
  await expectSignedOut(app);
  if (isRemoved) await (await signIn(server, anna, { device: false })).call('DELETE', `/devices/${deviceId}`);

  await app.session().login(anna.email, anna.password ?? '');
  const current = await vi.waitFor(async () => {
    const [device] = (await listDevices(app)).filter(({ isCurrent }) => isCurrent);
    expect(device).toBeTruthy();
    return device;
  });
  expect(current?.id === deviceId).toBe(!isRemoved);
  expect(await app.getThisDeviceId()).toBe(current?.id);
  await app.session().logout();
});

test.each([
  ['', false, async () => {}],
  [', even if the device is full', true, async () => {}],
  [', nor ends a session started in the meantime', false, signInAgain],
])(
  'a slow network neither delays sign-out nor keeps the device signed in%s',
  async (_title, isFull, actAfterSignOut) => {
    const anna = await server.createAccount();
    const app = await signInApp(anna);
    const deviceId = await app.getThisDeviceId();
    const { secureVault } = await import('@/session/secure-vault');
    if (isFull) vi.spyOn(secureVault, 'setItem').mockRejectedValue(new Error('no space left'));
    const { fetch } = globalThis;
    const { promise: delivery, resolve: deliver } = Promise.withResolvers<void>();
    vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
      if (init.method === 'DELETE') await delivery;
      return fetch(address, init);
    });
    const startedAt = Date.now();
    await app.session().logout();
    expect(Date.now() - startedAt).toBeLessThan(15_000); // a request times out after 20 s
    await expectSignedOut(app);
    await actAfterSignOut(app, anna);
    const newId = await app.getThisDeviceId();
    deliver();
    const otherDevice = await signIn(server, anna);
    await vi.waitFor(async () => {
      const { body } = await otherDevice.call('GET', '/devices/me/sessions');
      const ids = body.devices.map(({ id }: { id: string }) => id);
      expect(ids).not.toContain(deviceId);
      if (newId) expect(ids).toContain(newId);
    });
    vi.unstubAllGlobals();
    await app.session().logout();
  },
);

test('a sign-out whose connection hangs and then drops leaves the device in the list only once', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const deviceId = await app.getThisDeviceId();
  const { fetch } = globalThis;
  const { promise: droppedRequest, reject: dropConnection } = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    init.method === 'DELETE' ? droppedRequest : fetch(address, init),
  );
  await app.session().logout();
  dropConnection(new TypeError('Failed to fetch'));
  await vi.waitFor(async () => expect(await app.allEntries()).not.toHaveProperty('late_sign_out'));
  vi.unstubAllGlobals();
  await signInAgain(app, anna);
  await vi.waitFor(async () => expect(await listDevices(app)).toEqual([{ id: deviceId, isCurrent: true }]));
  await app.session().logout();
});

test('an aborted sign-out that still reaches the server does not end the next session', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const { fetch } = globalThis;
  const { promise: delivery, resolve: deliver } = Promise.withResolvers<void>();
  const responses: Promise<Response>[] = [];
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    if (init.method !== 'DELETE' || address.endsWith('push-token')) return fetch(address, init);
    const isFirst = responses.length === 0;
    const response = isFirst
      ? delivery.then(() => fetch(address, { ...init, signal: null }))
      : Promise.reject(new TypeError('Failed to fetch'));
    responses.push(response);
    return response;
  });
  await app.session().logout();
  await vi.waitFor(() => expect(responses).toHaveLength(2));
  await signInAgain(app, anna);
  deliver();
  await responses[0];
  await vi.waitFor(async () => expect(await listDevices(app)).toMatchObject([{ isCurrent: true }]));
  vi.unstubAllGlobals();
  await app.session().logout();
});

test('an unresponsive database does not delay a sign-out', async () => {
  const app = await signInApp(await server.createAccount());
  const device = await import('@/storage/device-state');
  vi.spyOn(device, 'getLocalDeviceState').mockReturnValue(new Promise(() => {}));
  await app.session().logout();
  await expectSignedOut(app);
  vi.restoreAllMocks();
});

test('a user who clicks "Выход" and closes the window immediately is signed out at the next start', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const { fetch } = globalThis;
  let onSignOutRequest = () => {};
  const signOutRequest = new Promise<void>((resolve) => (onSignOutRequest = resolve));
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (init.method !== 'DELETE') return fetch(address, init);
    onSignOutRequest();
    return new Promise<Response>(() => {});
  });
  void app.session().logout();
  await signOutRequest;
  const storedEntries = await app.allEntries(); // the window closes here
  vi.unstubAllGlobals();
  // The server can be notified of the sign-out only after the token has been refreshed.
  const restartedApp = await startApp({ ...storedEntries, access_token: 'expired' });
  expect(await restartedApp.hydrateSessionForHeadless()).toBe(false);
  const statuses = new Set<string>();
  restartedApp.watchSession(({ status }) => statuses.add(status));
  await restartedApp.session().bootstrap();
  await expectSignedOut(restartedApp);
  expect([...statuses]).toEqual(['unauthenticated']);
  await restartedApp.session().login(anna.email, anna.password ?? '');
  const lastApp = await startApp(await restartedApp.allEntries());
  await lastApp.session().bootstrap();
  expect(lastApp.session().status).toBe('authenticated');
  await lastApp.session().logout();
});

test('a tab whose user has signed out in another one keeps no drafts', async () => {
  const unfinished = { at: Date.now(), value: { scope: 'anna', values: { drafts: 'Привет' } } };
  const sessionItems = new Map([['brantlow:reload', JSON.stringify(unfinished)]]);
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => sessionItems.get(key) ?? null,
    setItem: (key: string, text: string) => sessionItems.set(key, text),
    removeItem: (key: string) => sessionItems.delete(key),
  });
  const app = await startApp();
  const { hidePageForTest } = await import('@/platform/app-state.node');
  await app.session().bootstrap();
  hidePageForTest();
  expect(sessionItems.size).toBe(0);
  vi.unstubAllGlobals();
});

test('a user sees no profiles that an interrupted sign-out of another one has left', async () => {
  const app = await startApp();
  const { documentPath, fileExists, writeText } = await import('@/platform/files');
  const profiles = documentPath('public-profiles.json');
  await writeText(profiles, '[]');
  await app.session().bootstrap();
  await vi.waitFor(() => expect(fileExists(profiles)).toBe(false));
});

test('a sign-in that fails halfway leaves no access token of a previous user whose session was not restored', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const previousApp = await signInApp(anna);
  await previousApp.lock().setPin('1234', '');
  const app = await startApp(await previousApp.allEntries());
  const vault = await import('@/session/secure-vault');
  vi.spyOn(vault, 'setRefreshToken').mockRejectedValue(new Error('the device is full'));
  await expect(app.session().login(boris.email, boris.password ?? '')).rejects.toThrow();
  expect(Object.keys(await app.entries())).not.toContain('access_token');
  vi.restoreAllMocks();
});

test('a PIN locks only the user who set it, also after they return', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const app = await signInApp(anna);
  const switchUser = async ({ email, password }: Person) => {
    await app.session().logout();
    await app.session().login(email, password ?? '');
  };
  const checkPins = () => Promise.all(['1234', '4321', '5678'].map(app.lock().checkPin));
  await app.lock().setPin('1234', '4321');
  await app.lock().setBiometricEnabled(true);
  await switchUser(boris);
  expect([app.lock().pinEnabled, ...(await checkPins())]).toEqual([false, 'invalid', 'invalid', 'invalid']);
  await app.lock().setPin('5678', '');
  await switchUser(anna);
  expect([app.lock().biometricEnabled, ...(await checkPins())]).toEqual([true, 'real', 'decoy', 'invalid']);
  await switchUser(boris);
  expect([app.lock().biometricEnabled, ...(await checkPins())]).toEqual([
    false,
    'invalid',
    'invalid',
    'real',
  ]);
  await app.session().logout();
});

test('a damaged PIN covers the app, but does not keep out a user with the password', async () => {
  const anna = await server.createAccount();
  const app = await startApp({ app_lock_pin_hash: 'damaged' });
  await app.lock().bootstrap();
  expect(app.lock().locked).toBe(true);
  await app.session().login(anna.email, anna.password ?? '');
  expect([app.session().status, app.lock().locked, app.lock().pinEnabled]).toEqual([
    'authenticated',
    false,
    false,
  ]);
  await app.session().logout();
});

test('signing in as another user without signing out carries nothing over', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const app = await signInApp(anna);
  const statuses: string[] = [];
  const scopes: (string | null)[] = [];
  app.watchSession(({ status }) => statuses.push(status));
  app.watchScope((scope) => scopes.push(scope));
  await app.session().login(boris.email, boris.password ?? '');
  // In between, the stores have dropped the first user's data.
  expect(statuses).toEqual(['unauthenticated', 'authenticated']);
  expect(scopes).toEqual([null, boris.userId]);
  expect(app.hasSessionPasswordKey()).toBe(true);
  const otherDevice = await signIn(server, anna);
  const { body } = await otherDevice.call('GET', '/devices/me/sessions');
  expect(body.devices).toHaveLength(1);
  await app.session().logout();
});

test('chat keys still waiting for their backup when the server ends the session do not reach another user’s backup', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const app = await signInApp(anna);
  const chatKey = (conversationId: string) => ({
    conversationId,
    slot: '',
    keyVersion: 1,
    kid: 'ab'.repeat(16),
    key: new Uint8Array(32),
  });
  app.queueChatKeyBackup(chatKey('a chat of Anna'));
  const otherDevice = await signIn(server, anna);
  await otherDevice.call('DELETE', `/devices/${await app.getThisDeviceId()}`);
  await app.apiClient.get('/auth/me', { auth: true }).catch(() => {});
  await expectSignedOut(app);

  await app.session().login(boris.email, boris.password ?? '');
  app.queueChatKeyBackup(chatKey('a chat of Boris'), { immediate: true });
  const backedUp = await vi.waitFor(async () => {
    const { items } = await app.apiClient.get<{ items: { conversationId: string }[] }>(
      '/account-keys/chat-keys?limit=500',
      { auth: true },
    );
    expect(items).not.toEqual([]);
    return items;
  });
  expect(backedUp.map(({ conversationId }) => conversationId)).toEqual(['a chat of Boris']);
  await app.session().logout();
});

test.each([
  ['changed profile', '/users/me', (app: App) => app.session().updateDisplayName(' Новое имя ')],
  ['refreshed token', '/auth/refresh', (app: App) => app.refreshAccessTokenNow()],
])('a %s that arrives after the sign-out restores nothing', async (_title, path, startRequest) => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (...fetchArgs: Parameters<typeof fetch>) => {
    const response = await fetch(...fetchArgs);
    if (String(fetchArgs[0]).endsWith(path)) await app.session().logout();
    return response;
  });
  await startRequest(app).catch(() => {}); // the result no longer matters
  vi.unstubAllGlobals();
  await expectSignedOut(app);
});

test('profile changes are kept for the next start', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  await app.session().updateNickname(' anna_new ');
  await app.session().updateDisplayName(' Вера Ким ');
  await expect(app.session().updateNickname('?')).rejects.toMatchObject({ status: 400 });
  expect(app.session().user).toMatchObject({ username: 'anna_new', displayName: 'Вера Ким' });
  const { cached_user: cached, last_known_display_name: greetingName } = await app.entries();
  expect([JSON.parse(cached ?? ''), greetingName]).toEqual([app.session().user, 'Вера']);

  expect(app.isDiscoverable()).toBe(true);
  await app.apiClient.patch('/users/me', { discoverEnabled: false }, { auth: true });
  await app.session().updateBio('Обо мне');
  expect(app.isDiscoverable()).toBe(false);
  await app.session().logout();
});

test('when another device makes two changes at once, the later one is not lost', async () => {
  const anna = await server.createAccount();
  const app = await signInApp(anna);
  await vi.waitFor(() => expect(app.isConnected()).toBe(true));
  const laptop = await signIn(server, anna);
  const { fetch } = globalThis;
  const heldResponses: (() => void)[] = [];
  vi.stubGlobal('fetch', async (...fetchArgs: Parameters<typeof fetch>) => {
    const response = await fetch(...fetchArgs);
    if (String(fetchArgs[0]).endsWith('/auth/me'))
      await new Promise<void>((resolve) => heldResponses.push(resolve));
    return response;
  });
  await laptop.call('PATCH', '/users/me', { displayName: 'Аня' });
  await vi.waitFor(() => expect(heldResponses).toHaveLength(1));
  const newEmail = `new-${anna.email}`;
  await laptop.call('POST', '/users/me/email/request-change', { newEmail });
  await laptop.call('POST', '/users/me/email/confirm-change', { code: await server.getMailedCode(newEmail) });
  await vi.waitFor(() => expect(heldResponses).toHaveLength(2));
  vi.unstubAllGlobals();
  for (const release of heldResponses) release();
  await vi.waitFor(() => expect(app.session().user).toMatchObject({ displayName: 'Аня', email: newEmail }));
  await app.session().logout();
});

test('a rejected sign-in changes nothing', async () => {
  const anna = await server.createAccount();
  const app = await startApp();
  await app.session().bootstrap();
  expect(app.session().status).toBe('unauthenticated');
  await expect(app.session().login(anna.email, 'wrong password')).rejects.toMatchObject({ status: 401 });
  expect(await app.entries()).toEqual({});
  expect(app.session().status).toBe('unauthenticated');
});

test('without a cached user, a start asks the server who is signed in, and only a refusal deletes the tokens', async () => {
  const { body } = await request(server, 'POST', '/auth/login', await server.createAccount());
  const tokens = { access_token: body.accessToken, refresh_token: body.refreshToken };
  const offline = await startApp(tokens);
  const { settings } = await import('@/settings');
  settings.apiBaseUrl = 'http://127.0.0.1:1';
  await offline.session().bootstrap();
  expect(offline.session().status).toBe('unauthenticated');
  expect(await offline.entries()).toEqual(tokens);
  expect(await offline.hydrateSessionForHeadless()).toBe(false);

  await setSwitches({ failNext: { count: 99, status: 503, path: '/auth/refresh' } });
  const expired = { ...tokens, access_token: 'expired' };
  const withoutRefresh = await startApp(expired);
  await withoutRefresh.session().bootstrap();
  expect(await withoutRefresh.entries()).toEqual(expired);
  await setSwitches({ failNext: null });

  const online = await startApp(tokens);
  await online.session().bootstrap();
  expect(online.session().user?.id).toBe(body.user.id);
  await vi.waitFor(async () => expect(await online.getThisDeviceId()).toBeTruthy());
  await online.session().logout();

  const withEndedSession = await startApp(tokens);
  await withEndedSession.session().bootstrap();
  expect(withEndedSession.session().status).toBe('unauthenticated');
  expect(await withEndedSession.entries()).toEqual({});
});

test('an unreadable secure store leads to the sign-in screen', async () => {
  vi.doMock('@/platform/secure-store', async (original) => ({
    ...(await original<object>()),
    getItem: () => Promise.reject(new Error('no access')),
  }));
  const app = await startApp();
  vi.doUnmock('@/platform/secure-store');
  await app.session().bootstrap();
  expect(app.session()).toMatchObject({ status: 'unauthenticated', user: null });
});

test.each([
  ['password', (app: App, { email, password }: Person) => app.session().login(email, password ?? '')],
  [
    'QR code',
    async (app: App, person: Person) =>
      app.session().acceptAuthResponse((await request(server, 'POST', '/auth/login', person)).body),
  ],
])(
  'a sign-in by %s lifts a forgotten lock and ends decoy mode, but keeps the PIN',
  async (_title, signInWith) => {
    const anna = await server.createAccount();
    const app = await startApp();
    await app.lock().setPin('1234', '0000');
    app.lock().lock();
    expect(await app.lock().checkPin('0000')).toBe('decoy');
    app.lock().enterDecoyMode();
    app.lock().lock();
    await signInWith(app, anna);
    expect(app.lock()).toMatchObject({ locked: false, decoyMode: false, pinEnabled: true });
    await app.session().logout();
  },
);
