import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let useAuthStore: typeof import('./auth-store').useAuthStore;
let useStickersStore: typeof import('./stickers-store').useStickersStore;
let recent: typeof import('./recent-stickers');
let account: Awaited<ReturnType<TestServer['createAccount']>>;
/** Sticker requests so far, and which of the next ones fail. */
const requests: string[] = [];
let failing: RegExp | null = null;

beforeAll(async () => {
  server = await startServer();
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  const realFetch = fetch;
  vi.stubGlobal('fetch', (address: string, request: RequestInit = {}) => {
    const path = address.slice(server.url.length);
    if (path.startsWith('/stickers')) {
      requests.push(`${request.method} ${path}`);
      if (failing?.test(path)) return Promise.reject(new TypeError('Failed to fetch'));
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
  failing = null;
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

test('packs are loaded from the device, and fetched again when they are old', async () => {
  await createPacks('Коты', 'Псы');
  const at = Date.now();
  restartApp();
  await stickers().refresh();
  expect([titles(), requests]).toEqual([['Коты', 'Псы'], []]);

  // Also when the clock was ahead at the last refresh.
  for (const hours of [7, 0]) {
    restartApp();
    vi.spyOn(Date, 'now').mockReturnValue(at + hours * 3_600_000);
    await stickers().refresh();
    vi.restoreAllMocks();
    expect([titles(), requests]).toEqual([['Коты', 'Псы'], ['GET /stickers/packs/mine']]);
  }
});

test('a new pack that could not be fetched appears with the next refresh, even after a restart', async () => {
  await createPacks('Коты');
  failing = /mine/;
  await stickers().createPack('Псы');
  failing = null;
  restartApp();
  await stickers().refresh();
  expect(titles()).toEqual(['Псы', 'Коты']);
});

test('a failed change is reverted, and a newer one stays', async () => {
  const [cats, dogs, birds] = await createPacks('Коты', 'Псы', 'Птицы');
  await stickers().reorder([birds!, cats!, dogs!]);

  failing = /./;
  const removal = stickers().uninstall(cats!);
  expect(titles()).toEqual(['Птицы', 'Псы']);
  await expect(removal).rejects.toThrow();
  expect(titles()).toEqual(['Птицы', 'Коты', 'Псы']);
  restartApp();
  await stickers().refresh();
  expect(titles()).toEqual(['Птицы', 'Коты', 'Псы']);

  failing = /order/;
  const order = stickers().reorder([dogs!, birds!, cats!]);
  const newer = stickers().uninstall(cats!);
  await expect(order).rejects.toThrow();
  await newer;
  expect(titles()).toEqual(['Птицы', 'Псы']);
});

test('packs, recent stickers and a pending upload belong to one account', async () => {
  await createPacks('Коты');
  recent.recordRecentSticker(sticker('a'));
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

const sticker = (id: string) => ({ id, url: `${server.url}/stickers/file/${id}`, width: 512, height: 512 });
const onServer = async () =>
  (await (await signIn(server, account)).call('GET', '/stickers/recent')).body.map(
    ({ id }: { id: string }) => id,
  );

test('recent stickers have no duplicates, share one upload, and are not lost to a list that has not been read yet', async () => {
  for (const id of ['a', 'b', 'a', 'c']) recent.recordRecentSticker(sticker(id));
  await expect.poll(onServer).toEqual(['c', 'a', 'b']);
  expect(requests.filter((request) => request.startsWith('PUT'))).toHaveLength(1);

  restartApp();
  recent.recordRecentSticker(sticker('d'));
  const replaced = vi.fn();
  expect((await recent.loadRecentStickers(replaced)).map(({ id }) => id)).toEqual(['d', 'c', 'a', 'b']);
  await expect.poll(onServer).toEqual(['d', 'c', 'a', 'b']);
  expect(replaced).not.toHaveBeenCalled();

  const otherDevice = await signIn(server, account);
  await otherDevice.call('PUT', '/stickers/recent', { items: [sticker('e')] });
  await recent.loadRecentStickers(replaced);
  await expect.poll(() => replaced.mock.lastCall).toEqual([[sticker('e')]]);
});

test('a new device puts the stickers it sends in front of the account’s recent ones', async () => {
  const otherDevice = await signIn(server, account);
  await otherDevice.call('PUT', '/stickers/recent', { items: ['a', 'b'].map(sticker) });
  requests.length = 0;
  failing = /recent/;
  recent.recordRecentSticker(sticker('c'));
  await expect.poll(() => requests).toHaveLength(1);
  failing = null;
  expect(await onServer()).toEqual(['a', 'b']);

  recent.recordRecentSticker(sticker('b'));
  await expect.poll(onServer).toEqual(['b', 'c', 'a']);
  expect((await recent.loadRecentStickers()).map(({ id }) => id)).toEqual(['b', 'c', 'a']);

  recent.clearRecentStickers();
  await expect.poll(onServer).toEqual([]);
});
