import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { accountFile } from '@/storage/decoy-aware-files';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let useAuthStore: typeof import('./auth-store').useAuthStore;
let useStickersStore: typeof import('./stickers-store').useStickersStore;
let recent: typeof import('./recent-stickers');
let account: Awaited<ReturnType<TestServer['createAccount']>>;
/** Sticker requests so far. */
const requests: string[] = [];
/** Sticker requests to these paths fail. */
let failingPaths: RegExp | null = null;

beforeAll(async () => {
  server = await startServer();
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  const realFetch = fetch;
  vi.stubGlobal('fetch', (address: string, request: RequestInit = {}) => {
    const path = address.slice(server.url.length);
    if (path.startsWith('/stickers')) {
      requests.push(`${request.method} ${path}`);
      if (failingPaths?.test(path)) return Promise.reject(new TypeError('Failed to fetch'));
    }
    return realFetch(address, request);
  });
  ({ useAuthStore } = await import('./auth-store'));
  ({ useStickersStore } = await import('./stickers-store'));
  recent = await import('./recent-stickers');
});
beforeEach(async () => {
  account = await server.createAccount();
  await logIn(account);
  requests.length = 0;
});
afterEach(async () => {
  failingPaths = null;
  await useAuthStore.getState().logout();
});
afterAll(() => server.close());

const logIn = ({ email, password }: typeof account) => useAuthStore.getState().login(email, password!);
const stickers = () => useStickersStore.getState();
const titles = () => stickers().packs.map(({ title }) => title);

async function createPacks(...names: string[]) {
  for (const name of names.reverse()) await stickers().createPack(name); // the newest one comes first
  return stickers().packs.map(({ id }) => id);
}

/** Restarts the app: its memory is cleared, the files are still there. */
function restartApp() {
  setDecoyMode(true);
  setDecoyMode(false);
  requests.length = 0;
}

test('packs are loaded from the device, and fetched again once they are old or the clock was set back', async () => {
  await createPacks('Коты', 'Псы');
  const refreshedAt = Date.now();
  restartApp();
  await stickers().refresh();
  expect([titles(), requests]).toEqual([['Коты', 'Псы'], []]);

  // The second refresh comes 7 hours before the first one: the clock was set back.
  for (const hours of [7, 0]) {
    restartApp();
    vi.spyOn(Date, 'now').mockReturnValue(refreshedAt + hours * 3_600_000);
    await stickers().refresh();
    vi.restoreAllMocks();
    expect([titles(), requests]).toEqual([['Коты', 'Псы'], ['GET /stickers/packs/mine']]);
  }
});

test('a new pack that could not be fetched appears with the next refresh, even after a restart', async () => {
  await createPacks('Коты');
  failingPaths = /mine/;
  await stickers().createPack('Псы');
  failingPaths = null;
  restartApp();
  await stickers().refresh();
  expect(titles()).toEqual(['Псы', 'Коты']);
});

test('a failed change is reverted, and a newer one stays', async () => {
  const [cats, dogs, birds] = await createPacks('Коты', 'Псы', 'Птицы');
  await stickers().reorder([birds!, cats!, dogs!]);

  failingPaths = /./;
  const removal = stickers().uninstall(cats!);
  expect(titles()).toEqual(['Птицы', 'Псы']);
  await expect(removal).rejects.toThrow();
  expect(titles()).toEqual(['Птицы', 'Коты', 'Псы']);
  restartApp();
  await stickers().refresh();
  expect(titles()).toEqual(['Птицы', 'Коты', 'Псы']);

  failingPaths = /order/;
  const order = stickers().reorder([dogs!, birds!, cats!]);
  const newer = stickers().uninstall(cats!);
  await expect(order).rejects.toThrow();
  await newer;
  expect(titles()).toEqual(['Птицы', 'Псы']);
});

test('a pack whose removal did not reach the server before the app closed comes back', async () => {
  const [cats] = await createPacks('Коты');
  const { fetch } = globalThis;
  const removal = vi.fn(() => new Promise<Response>(() => {}));
  vi.spyOn(globalThis, 'fetch').mockImplementation((address, options) =>
    String(address).includes(cats!) ? removal() : fetch(address, options),
  );
  void stickers().uninstall(cats!);
  await vi.waitFor(() => expect(removal).toHaveBeenCalled());
  restartApp();
  vi.restoreAllMocks();
  await stickers().refresh();
  expect(titles()).toEqual(['Коты']);
});

test('packs, recent stickers and a pending upload belong to one account', async () => {
  await createPacks('Коты');
  recent.recordRecentSticker(createSticker('a'));
  await recent.loadRecentStickers();
  await useAuthStore.getState().logout();

  const other = await server.createAccount();
  await logIn(other);
  requests.length = 0;
  await stickers().refresh();
  expect([titles(), await recent.loadRecentStickers()]).toEqual([[], []]);
  await new Promise((resolve) => setTimeout(resolve, 1000)); // an upload starts after 800 ms
  expect(requests).toEqual(['GET /stickers/packs/mine']);
  await useAuthStore.getState().logout();

  await logIn(account);
  await stickers().refresh();
  expect([titles(), (await recent.loadRecentStickers()).map(({ id }) => id)]).toEqual([['Коты'], ['a']]);
});

const createSticker = (id: string) => ({
  id,
  url: `${server.url}/stickers/file/${id}`,
  width: 512,
  height: 512,
});
const fetchRecentIds = async () =>
  (await (await signIn(server, account)).call('GET', '/stickers/recent')).body.map(
    ({ id }: { id: string }) => id,
  );

test('recent stickers have no duplicates and share one upload, and those of the last session are kept', async () => {
  for (const id of ['a', 'b', 'a', 'c']) recent.recordRecentSticker(createSticker(id));
  await expect.poll(fetchRecentIds).toEqual(['c', 'a', 'b']);
  expect(requests.filter((request) => request.startsWith('PUT'))).toHaveLength(1);

  restartApp();
  recent.recordRecentSticker(createSticker('d'));
  const onServerList = vi.fn();
  expect((await recent.loadRecentStickers(onServerList)).map(({ id }) => id)).toEqual(['d', 'c', 'a', 'b']);
  await expect.poll(fetchRecentIds).toEqual(['d', 'c', 'a', 'b']);
  expect(onServerList).not.toHaveBeenCalled();

  const otherDevice = await signIn(server, account);
  await otherDevice.call('PUT', '/stickers/recent', { items: [createSticker('e')] });
  await recent.loadRecentStickers(onServerList);
  await expect.poll(() => onServerList.mock.lastCall).toEqual([[createSticker('e')]]);
});

test('stickers sent from a new device are added in front of those the account used recently, even after a restart', async () => {
  const otherDevice = await signIn(server, account);
  await otherDevice.call('PUT', '/stickers/recent', { items: ['a', 'b'].map(createSticker) });
  requests.length = 0;
  failingPaths = /recent/;
  recent.recordRecentSticker(createSticker('c'));
  await expect.poll(() => requests).toHaveLength(1);
  failingPaths = null;
  expect(await fetchRecentIds()).toEqual(['a', 'b']);

  restartApp();
  await recent.loadRecentStickers(() => {});
  await expect.poll(fetchRecentIds).toEqual(['c', 'a', 'b']);

  recent.recordRecentSticker(createSticker('b'));
  await expect.poll(fetchRecentIds).toEqual(['b', 'c', 'a']);
  expect((await recent.loadRecentStickers()).map(({ id }) => id)).toEqual(['b', 'c', 'a']);

  recent.clearRecentStickers();
  await expect.poll(fetchRecentIds).toEqual([]);
});

test('recent stickers cleared while offline do not come back after a restart', async () => {
  recent.recordRecentSticker(createSticker('a'));
  await expect.poll(fetchRecentIds).toEqual(['a']);
  requests.length = 0;
  failingPaths = /recent/;
  recent.clearRecentStickers();
  await expect.poll(() => requests).toHaveLength(1);
  failingPaths = null;

  restartApp();
  const onServerList = vi.fn();
  expect(await recent.loadRecentStickers(onServerList)).toEqual([]);
  await expect.poll(fetchRecentIds).toEqual([]);
  expect(onServerList).not.toHaveBeenCalled();

  // Once the server's list has been cleared, stickers from other devices are kept again.
  await expect.poll(() => accountFile('stickers-cleared').read()).toBeNull();
  const otherDevice = await signIn(server, account);
  await otherDevice.call('PUT', '/stickers/recent', { items: [createSticker('b')] });
  restartApp();
  recent.recordRecentSticker(createSticker('c'));
  await expect.poll(fetchRecentIds).toEqual(['c', 'b']);
});
