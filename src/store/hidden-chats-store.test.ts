import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { openAccountStores } from '@/core/account-store';
import { emitWindowInputForTest, setAppStateForTest } from '@/platform/app-state.node';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

const PHRASE = ' тайный сад ';
const PATH = '/spaces/visibility/hidden-chats';
const MINUTE_MS = 60_000;

let server: TestServer;
let folder: string;
let useAuthStore: typeof import('./auth-store').useAuthStore;
let useConversationListStore: typeof import('./conversation-list-store').useConversationListStore;
let useHiddenChatsStore: typeof import('./hidden-chats-store').useHiddenChatsStore;

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-hidden-'));
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  ({ useAuthStore } = await import('./auth-store'));
  ({ useConversationListStore } = await import('./conversation-list-store'));
  ({ useHiddenChatsStore } = await import('./hidden-chats-store'));
});
afterEach(() => void vi.useRealTimers());
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

const hidden = () => useHiddenChatsStore.getState();

async function signInWithPhrase(beforePhrase = () => {}) {
  const anna = await server.createAccount();
  await useAuthStore.getState().login(anna.email, anna.password!);
  beforePhrase();
  const otherDevice = await signIn(server, anna);
  const requestCode = async () => {
    const { requestId } = (await otherDevice.call('POST', `${PATH}/request-code`)).body;
    return { requestId, code: await server.getMailedCode(anna.email) };
  };
  const { requestId, code } = await requestCode();
  await hidden().setPhraseWithCode(requestId, code, PHRASE);
  return { ...anna, otherDevice, requestCode };
}

test('the phrase reveals the folder for as long as the app is in use', async () => {
  await signInWithPhrase();
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  expect(await hidden().verifyPhrase(PHRASE.trim())).toBe(false);
  expect(await hidden().verifyPhrase(PHRASE)).toBe(true);
  hidden().reveal();

  vi.advanceTimersByTime(9 * MINUTE_MS);
  emitWindowInputForTest();
  vi.advanceTimersByTime(9 * MINUTE_MS);
  expect(hidden().revealed).toBe(true);
  vi.advanceTimersByTime(1.5 * MINUTE_MS);
  expect(hidden().revealed).toBe(false);

  hidden().reveal();
  setAppStateForTest('inactive');
  vi.setSystemTime(Date.now() + 5 * MINUTE_MS);
  setAppStateForTest('background');
  vi.setSystemTime(Date.now() + 5 * MINUTE_MS - 1);
  setAppStateForTest('active');
  setAppStateForTest('background');
  vi.setSystemTime(Date.now() + MINUTE_MS);
  setAppStateForTest('active');
  expect(hidden().revealed).toBe(true);
  setAppStateForTest('background');
  vi.setSystemTime(Date.now() + 10 * MINUTE_MS);
  setAppStateForTest('active');
  expect(hidden().revealed).toBe(false);
});

test('the phrase and what it revealed belong to one account, and the phrase works without the server', async () => {
  const anna = await signInWithPhrase();
  hidden().reveal();
  await useAuthStore.getState().logout();
  expect(hidden()).toMatchObject({ verifier: null, revealed: false });

  const boris = await server.createAccount();
  await useAuthStore.getState().login(boris.email, boris.password!);
  await hidden().load();
  expect(await hidden().verifyPhrase(PHRASE)).toBe(false);
  await useAuthStore.getState().logout();

  await useAuthStore.getState().login(anna.email, anna.password!);
  const close = openAccountStores();
  await vi.waitFor(() => expect(hidden().verifier).not.toBeNull());
  expect(await hidden().verifyPhrase(PHRASE)).toBe(true);
  close();
});

test('a response requested before the phrase was set does not remove it', async () => {
  const { apiClient } = await import('@/session/api-client');
  const olderResponse = Promise.withResolvers<unknown>();
  let loading: Promise<boolean> | undefined;
  await signInWithPhrase(() => {
    vi.spyOn(apiClient, 'get').mockReturnValueOnce(olderResponse.promise as never);
    loading = hidden().load();
  });
  olderResponse.resolve({ verifier: null });
  await loading;
  expect(await hidden().verifyPhrase(PHRASE)).toBe(true);
});

test('a request for the phrase ignores responses that were already in flight', async () => {
  const { apiClient } = await import('@/session/api-client');
  await signInWithPhrase();
  const olderResponse = Promise.withResolvers<unknown>();
  vi.spyOn(apiClient, 'get').mockReturnValueOnce(olderResponse.promise as never);
  const earlierLoad = hidden().load();
  await hidden().load();
  olderResponse.resolve({ verifier: null });
  await earlierLoad;
  expect(await hidden().verifyPhrase(PHRASE)).toBe(true);
});

test.each([
  ['the app comes to the front', () => setAppStateForTest('active')],
  [
    'a chat was hidden there, too',
    () => useConversationListStore.setState({ secretIds: new Set(['hidden on the phone']) }),
  ],
])('a phrase set on another device applies here as soon as %s', async (_, trigger) => {
  const { otherDevice, requestCode } = await signInWithPhrase();
  const { derivePasswordKeys, newKdf } = await import('@/crypto/password-keys');
  const kdf = newKdf();
  const { loginKey: hash } = await derivePasswordKeys('зимний сад', kdf);
  await otherDevice.call('POST', `${PATH}/confirm`, { ...(await requestCode()), verifier: { kdf, hash } });
  trigger();
  await vi.waitFor(() => expect(hidden().verifier?.hash).toBe(hash));
  expect(await hidden().verifyPhrase(PHRASE)).toBe(false);
  expect(await hidden().verifyPhrase('зимний сад')).toBe(true);
});
