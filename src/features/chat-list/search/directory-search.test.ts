import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { UserSearchState } from '@/features/people/use-debounced-user-search';
import { setOnlineForTest } from '@/platform/network.node';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useDirectorySearch } from './use-search-sources';

const PHRASE = 'тайный сад';
const searchRequest = vi.fn<(text: string | null) => Response>();
/** The account's current phrase, whichever device set it. */
const currentPhrase = vi.fn<() => string | null>();
const respondWith = (name: string) => Response.json({ users: [{ id: name, displayName: name }] });

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const onHiddenChatsRevealed = vi.fn();
const verifierOf = (text: string | null) => (text ? { kdf: {} as never, hash: text } : null);
const verifyPhrase = async (text: string) => useHiddenChatsStore.getState().verifier?.hash === text;

let root: Root;

beforeEach(() => {
  vi.useFakeTimers();
  root = createRoot();
  setActiveAccountScope('me');
  searchRequest.mockReset().mockImplementation((text) => respondWith(text ?? ''));
  onHiddenChatsRevealed.mockReset();
  currentPhrase.mockReset().mockReturnValue(null);
  vi.stubGlobal('fetch', async (url: string) => {
    const { pathname, searchParams } = new URL(url);
    if (!pathname.endsWith('/hidden-chats')) return searchRequest(searchParams.get('name'));
    return Response.json({ verifier: verifierOf(currentPhrase()) });
  });
  useHiddenChatsStore.setState({ verifyPhrase });
});
afterEach(async () => {
  await act(async () => root.unmount());
  useHiddenChatsStore.setState({ verifier: null, revealed: false });
  vi.useRealTimers();
  setActiveAccountScope(null);
});

interface SearchProps {
  query: string;
  onShow(state: UserSearchState): void;
}

function Search({ query, onShow }: SearchProps) {
  onShow(useDirectorySearch(query, onHiddenChatsRevealed));
  return null;
}

/** Types a text and returns what the search shows after a while. */
async function type(query: string, waitMs = 2000) {
  let shown: UserSearchState = { status: 'idle', results: [] };
  const onShow = (state: UserSearchState) => {
    shown = state;
  };
  await act(async () => root.render(createElement(Search, { query, onShow })));
  // In steps, because each timer may start the next one.
  for (let waited = 0; waited < waitMs; waited += 100) {
    await act(async () => vi.advanceTimersByTimeAsync(100));
  }
  return { status: shown.status, names: shown.results.map(({ displayName }) => displayName) };
}

test('the phrase of the hidden folder is never sent to the server, but any other long text is', async () => {
  currentPhrase.mockReturnValue(PHRASE);
  useHiddenChatsStore.setState({ verifier: verifierOf(PHRASE) });
  await type(PHRASE);
  expect(onHiddenChatsRevealed).toHaveBeenCalledOnce();
  await type('');
  await type(PHRASE); // again, while the folder is already revealed
  expect(onHiddenChatsRevealed).toHaveBeenCalledTimes(2);
  expect(searchRequest).not.toHaveBeenCalled();
  expect(await type('Анна Каренина', 900)).toEqual({ status: 'loading', names: [] });
  expect(await type('Анна Каренина')).toEqual({ status: 'success', names: ['Анна Каренина'] });
  expect(await type('Анна Каренина-', 0)).toEqual({ status: 'loading', names: ['Анна Каренина'] });
});

test.each([
  ['set', null],
  ['changed', 'старая фраза'],
])('a phrase that was %s on another device reveals the folder on this one', async (_what, previousPhrase) => {
  useHiddenChatsStore.setState({ verifier: verifierOf(previousPhrase) });
  currentPhrase.mockReturnValue(PHRASE);
  if (previousPhrase) await type(previousPhrase);
  expect(onHiddenChatsRevealed).not.toHaveBeenCalled();
  await type(PHRASE);
  expect(onHiddenChatsRevealed).toHaveBeenCalledOnce();
  expect(searchRequest).not.toHaveBeenCalledWith(PHRASE);
});

test('offline, a text that might be a new phrase is held back until it can be checked', async () => {
  currentPhrase.mockImplementation(() => {
    throw new TypeError('Network request failed');
  });
  expect(await type(PHRASE)).toEqual({ status: 'error', names: [] });
  currentPhrase.mockReturnValue(PHRASE);
  await act(async () => setOnlineForTest(true));
  expect(onHiddenChatsRevealed).toHaveBeenCalledOnce();
  expect(searchRequest).not.toHaveBeenCalled();
});

test('the phrase known to this device reveals the folder even if the server does not respond', async () => {
  useHiddenChatsStore.setState({ verifier: verifierOf(PHRASE) });
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  await type(PHRASE, 3000);
  expect(onHiddenChatsRevealed).toHaveBeenCalledOnce();
});

test('the folder stays hidden if the phrase is cleared before it has been verified', async () => {
  const { promise, resolve } = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => promise);
  await type(PHRASE);
  await type('');
  resolve(Response.json({ verifier: verifierOf(PHRASE) }));
  await type('');
  expect(useHiddenChatsStore.getState().revealed).toBe(false);
});

test('results of an earlier search are not shown for a new text', async () => {
  expect(await type('анна')).toEqual({ status: 'success', names: ['анна'] });
  expect(await type('')).toEqual({ status: 'idle', names: [] });
  expect(await type('тимур', 0)).toEqual({ status: 'loading', names: [] });
  await type('тимур');
  searchRequest.mockImplementation(() => new Response('', { status: 500 }));
  expect(await type('лиза')).toEqual({ status: 'error', names: [] });
  searchRequest.mockImplementation(() => respondWith('Лиза'));
  await act(async () => setOnlineForTest(true));
  expect(await type('лиза', 0)).toEqual({ status: 'success', names: ['Лиза'] });
});
