import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { randomBytes } from '@/platform/random';

interface Item {
  conversationId: string;
  slot: string;
  keyVersion: number;
  keyId: string;
}

const accountKey = { keyVersion: 1, kid: 'account-1', key: randomBytes(32) };
const chatKey = { slot: '', keyVersion: 1, kid: 'k1', key: randomBytes(32) };

let stored: Item[];
let uploads: string[][];
let indexRequests: number;
/** Error statuses for the next uploads. Later uploads succeed. */
let errorStatuses: number[];
let onUpload = () => {};

const storedItems = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => storedItems.get(key) ?? null,
  setItem: (key: string, text: string) => storedItems.set(key, text),
  removeItem: (key: string) => storedItems.delete(key),
});

beforeEach(() => {
  stored = [];
  uploads = [];
  indexRequests = 0;
  errorStatuses = [];
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  storedItems.clear();
  vi.doUnmock('./account-key');
});

async function startApp() {
  vi.resetModules();
  vi.doMock('./account-key', () => ({
    getAccountKey: async () => accountKey,
    getAccountKeyById: async (kid: string) => (kid === accountKey.kid ? accountKey : null),
  }));
  const { ApiError, apiClient } = await import('@/session/api-client');
  vi.spyOn(apiClient, 'get').mockImplementation(async () => {
    indexRequests++;
    return { items: stored } as never;
  });
  vi.spyOn(apiClient, 'post').mockImplementation(async (_path, body) => {
    const { items } = body as { items: Item[] };
    uploads.push(items.map(({ conversationId }) => conversationId));
    onUpload();
    const status = errorStatuses.shift();
    if (status) throw new ApiError(status);
    stored = [...stored, ...items];
    return undefined as never;
  });
  const { setActiveAccountScope } = await import('@/core/account-scope');
  setActiveAccountScope('anna');
  const { hidePageForTest } = await import('@/platform/app-state.node');
  return { ...(await import('./key-backup')), apiClient, ApiError, hidePage: hidePageForTest };
}

const passSeconds = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

test('a key is uploaded once, and never replaces another one', async () => {
  const { queueChatKeyBackup } = await startApp();
  stored = [{ conversationId: 'taken', slot: '', keyVersion: 1, keyId: 'another' }];
  for (const conversationId of ['c1', 'taken', 'c1']) queueChatKeyBackup({ ...chatKey, conversationId });
  await passSeconds(3);
  queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(60);
  expect(uploads).toEqual([['c1']]);
});

test('a new key is uploaded immediately, even while others are being uploaded', async () => {
  const { queueChatKeyBackup } = await startApp();
  const queueNew = (conversationId: string) =>
    queueChatKeyBackup({ ...chatKey, conversationId }, { immediate: true });
  onUpload = () => queueNew('c2');
  queueNew('c1');
  await passSeconds(0.1);
  expect(uploads).toEqual([['c1'], ['c2']]);
  onUpload = () => {};
});

test.each([
  [503, 'automatically', 2],
  [400, 'when it is next used', 1],
])('after a %i the key is uploaded again %s', async (status, _, automaticUploads) => {
  const { queueChatKeyBackup } = await startApp();
  errorStatuses = [status];
  queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(40);
  expect(uploads).toHaveLength(automaticUploads);
  queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(40);
  expect(uploads).toEqual([['c1'], ['c1']]);
  expect(stored).toHaveLength(1);
});

test('a copy that another device has made in the meantime is found after a minute', async () => {
  const laptop = await startApp();
  expect(await laptop.restoreChatKeyFromBackup('c1', 1)).toBeNull();
  const phone = await startApp();
  phone.queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(3);
  indexRequests = 0;
  expect(await laptop.restoreChatKeyFromBackup('c1', 1)).toBeNull();
  expect(indexRequests).toBe(0);
  await passSeconds(60);
  expect(await laptop.restoreChatKeyFromBackup('c1', 1)).toEqual({ kid: 'k1', key: chatKey.key });
  expect(await laptop.restoreChatKeyFromBackup('c1', 1, 'meta')).toBeNull();
});

test('a server without backups is queried only once', async () => {
  const { queueChatKeyBackup, restoreChatKeyFromBackup } = await startApp();
  errorStatuses = [404];
  queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(40);
  queueChatKeyBackup({ ...chatKey, conversationId: 'c2' });
  await passSeconds(40);
  expect(await restoreChatKeyFromBackup('c1', 1)).toBeNull();
  expect([uploads.length, indexRequests]).toEqual([1, 1]);
});

test('keys that a page could not upload stay pending on the next pages until they are queued again', async () => {
  const pendingByPage: string[][] = [];
  const visits = [
    { isKeyUsed: true, seconds: 0 },
    { isKeyUsed: false, seconds: 0 },
    { isKeyUsed: true, seconds: 4 }, // long enough for the upload
  ];
  for (const { isKeyUsed, seconds } of visits) {
    const page = await startApp();
    pendingByPage.push(page.listPendingKeyBackups().map(({ conversationId }) => conversationId));
    if (isKeyUsed) page.queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
    await passSeconds(seconds);
    page.hidePage();
  }
  pendingByPage.push((await startApp()).listPendingKeyBackups().map(({ conversationId }) => conversationId));
  expect(pendingByPage).toEqual([[], ['c1'], ['c1'], []]);
});

test('no keys stay pending if the server does not support backups', async () => {
  const page = await startApp();
  vi.spyOn(page.apiClient, 'get').mockRejectedValue(new page.ApiError(404));
  page.queueChatKeyBackup({ ...chatKey, conversationId: 'c1' });
  await passSeconds(4);
  page.hidePage();
  expect((await startApp()).listPendingKeyBackups()).toEqual([]);
});
