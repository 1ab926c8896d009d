import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { request, signIn } from '../../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../../tests/helpers/server';

type Person = Awaited<ReturnType<TestServer['createAccount']>>;

let server: TestServer;
let folder: string;
let person: Person;

/**
 * Creates the state shared by the tabs of one browser. Each test has its own browser, as tabs of the previous
 * test may still be writing.
 */
const openBrowser = () => ({
  entries: new Map<string, string>(),
  locks: new Map<string, Promise<unknown>>(),
  changeListeners: [] as { tab: number; listener: (name: string) => void }[],
  eventListeners: [] as { tab: number; name: string; listener: (event: unknown) => void }[],
});
let browser: ReturnType<typeof openBrowser>;
let tabCount = 0;
/** A reloading page keeps running until the next one replaces it. */
const NEXT_PAGE_MS = 300;

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-tabs-'));
});
beforeEach(async () => {
  browser = openBrowser();
  person = await server.createAccount();
});
afterEach(() => vi.unstubAllGlobals());
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

async function openTab() {
  const { entries, locks, changeListeners, eventListeners } = browser;
  const tab = ++tabCount;
  const notifyOtherTabs = (name: string) => {
    for (const { listener } of changeListeners.filter((listener) => listener.tab !== tab)) listener(name);
  };
  vi.doMock('@/platform/secure-store', () => ({
    getItem: async (name: string) => entries.get(name) ?? null,
    getItemSync: (name: string) => entries.get(name) ?? null,
    setItem: async (name: string, value: string) => {
      entries.set(name, value);
      notifyOtherTabs(name);
    },
    deleteItem: async (name: string) => {
      entries.delete(name);
      notifyOtherTabs(name);
    },
    onSecureItemChange: (listener: (name: string) => void) => changeListeners.push({ tab, listener }),
  }));
  vi.doMock('@/platform/cross-tab-lock', () => ({
    withCrossTabLock: (name: string, task: () => Promise<unknown>) => {
      const run = (locks.get(name) ?? Promise.resolve()).then(task);
      locks.set(
        name,
        run.catch(() => {}),
      );
      return run;
    },
  }));
  vi.doMock('@/platform/cross-tab-channel', () => ({
    createCrossTabChannel: (name: string) => ({
      send(event: unknown) {
        const others = eventListeners.filter((listener) => listener.tab !== tab && listener.name === name);
        for (const { listener } of others) setTimeout(listener, 0, event);
      },
      listen: (listener: (event: unknown) => void) => eventListeners.push({ tab, name, listener }),
    }),
  }));
  const reload = vi.fn();
  vi.doMock('@/platform/app-state', async (original) => {
    const page = await original<typeof import('@/platform/app-state.node')>();
    reload.mockImplementation(() => setTimeout(page.hidePageForTest, NEXT_PAGE_MS));
    return { ...page, reloadPage: reload };
  });
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  const databases = path.join(folder, String(tab));
  mkdirSync(databases);
  vi.stubEnv('KESTRUP_TEST_DATABASES', databases);
  vi.resetModules();
  const { apiClient } = await import('@/session/api-client');
  const { disconnectPresenceSocket } = await import('@/session/realtime');
  const { useAuthStore } = await import('.');
  const session = useAuthStore.getState;
  await session().bootstrap();
  return {
    session,
    reload,
    close: disconnectPresenceSocket,
    requestProfile: () => apiClient.get('/auth/me', { auth: true }),
  };
}

/** Opens two tabs of the same user, whose access token has expired. */
async function openTwoTabs() {
  const { entries } = browser;
  const { body } = await request(server, 'POST', '/auth/login', person);
  entries.set('access_token', 'expired');
  entries.set('refresh_token', body.refreshToken);
  entries.set('cached_user', JSON.stringify(body.user));
  const tabs = [await openTab(), await openTab()] as const;
  for (const tab of tabs) expect(tab.session().status).toBe('authenticated');
  return tabs;
}

/** Records the refresh tokens that are sent. `respond` can replace the server's response. */
function recordTokenRefreshes(respond?: () => Promise<Response>) {
  const { fetch } = globalThis;
  const sent: string[] = [];
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    if (!String(call[0]).endsWith('/auth/refresh')) return fetch(...call);
    sent.push(JSON.parse(String(call[1]?.body)).refreshToken);
    return respond ? respond() : fetch(...call);
  });
  return sent;
}

test('tabs send each refresh token only once', async () => {
  const sent = recordTokenRefreshes();
  const tabs = await openTwoTabs();
  await Promise.all(tabs.map((tab) => tab.requestProfile()));
  expect(sent.length).toBeGreaterThan(0);
  expect(new Set(sent).size).toBe(sent.length);
  expect(tabs.map(({ reload }) => reload.mock.calls.length)).toEqual([0, 0]);
  for (const tab of tabs) tab.close();
});

test('a rejected token refresh does not end the session that another tab has started in the meantime', async () => {
  const { entries } = browser;
  const startOtherSession = async () => {
    const { body } = await request(server, 'POST', '/auth/login', person);
    entries.set('access_token', body.accessToken);
    entries.set('refresh_token', body.refreshToken);
    return Response.json({ message: 'session has ended' }, { status: 401 });
  };
  recordTokenRefreshes(startOtherSession);
  const tabs = await openTwoTabs();
  await tabs[0].requestProfile().catch(() => {});
  expect(tabs[0].session().status).toBe('authenticated');
  await tabs[0].requestProfile();
  for (const tab of tabs) tab.close();
});

test('a tab that was asleep while another user signed in does not use their session', async () => {
  const { entries } = browser;
  const tabs = await openTwoTabs();
  await tabs[0].requestProfile();
  const sent = recordTokenRefreshes();
  const { body } = await request(server, 'POST', '/auth/login', await server.createAccount());
  entries.set('access_token', 'expired'); // the previous user's, which the tab has in memory
  entries.set('refresh_token', body.refreshToken);
  entries.set('cached_user', JSON.stringify(body.user));
  await expect(tabs[0].requestProfile()).rejects.toMatchObject({ status: 401 });
  expect(sent).not.toContain(body.refreshToken);
  for (const tab of tabs) tab.close();
});

test('opening a tab while another one signs in does not end the new session', async () => {
  const { entries } = browser;
  const { body } = await request(server, 'POST', '/auth/login', person);
  // The first tokens are still stored but no longer valid: the device has received newer ones.
  for (const name of ['access_token', 'refresh_token']) entries.set(name, 'first');
  const newEntries = new Map([
    ['access_token', body.accessToken],
    ['refresh_token', body.refreshToken],
    ['cached_user', JSON.stringify(body.user)],
  ]);
  recordTokenRefreshes(async () => {
    for (const [name, value] of newEntries) entries.set(name, value);
    return Response.json({}, { status: 401 });
  });
  await openTab();
  expect(entries).toEqual(newEntries);
});

test('a tab reloads when another one signs out or in', async () => {
  const tabs = await openTwoTabs();
  await tabs[0].session().logout();
  await vi.waitFor(() => expect(tabs[1].reload).toHaveBeenCalled());
  tabs[1].close();

  const signedOutTab = await openTab();
  await tabs[0].session().login(person.email, person.password ?? '');
  await vi.waitFor(() => expect(signedOutTab.reload).toHaveBeenCalled());
  expect(tabs[0].reload).not.toHaveBeenCalled();
  await tabs[0].session().logout();
});

test('a sign-out in another tab ends the call immediately, also for the other side', async () => {
  const boris = await signIn(server);
  await boris.connect();
  const tabs = await openTwoTabs();
  const { startCall } = await import('@/features/calls/engine/call-engine'); // in the second tab
  await tabs[1].requestProfile();
  const token = browser.entries.get('access_token');
  const { body } = await request(server, 'POST', '/conversations/direct', { userId: boris.id }, token);
  await startCall(body.conversation.id, { id: boris.id, name: 'Борис', avatarUri: null }, 'AUDIO');
  await boris.nextEvent('call.incoming');
  await tabs[0].session().logout();
  expect(await boris.nextEvent('call.ended')).toMatchObject({ reason: 'CANCELLED' });
  tabs[1].close();
});
