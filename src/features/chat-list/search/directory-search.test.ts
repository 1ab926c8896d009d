import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { UserSearchState } from '@/features/people/use-debounced-user-search';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useDirectorySearch } from './use-search-sources';

const PHRASE = 'тайный сад';
const asked = vi.fn<(text: string | null) => Response>();
const found = (name: string) => Response.json({ users: [{ id: name, displayName: name }] });

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;

beforeEach(() => {
  vi.useFakeTimers();
  root = createRoot();
  setActiveAccountScope('me');
  asked.mockReset().mockImplementation((text) => found(text ?? ''));
  vi.stubGlobal('fetch', async (url: string) => asked(new URL(url).searchParams.get('name')));
});
afterEach(async () => {
  await act(async () => root.unmount());
  useHiddenChatsStore.setState({ verifier: null });
  vi.useRealTimers();
  setActiveAccountScope(null);
});

interface SearchProps {
  query: string;
  onShow(state: UserSearchState): void;
}

const onRevealed = vi.fn();

function Search({ query, onShow }: SearchProps) {
  onShow(useDirectorySearch(query, onRevealed));
  return null;
}

/** What the search shows a while after a text was typed. */
async function type(query: string, waitMs = 2000) {
  let shown: UserSearchState = { status: 'idle', results: [] };
  const onShow = (state: UserSearchState) => {
    shown = state;
  };
  await act(async () => root.render(createElement(Search, { query, onShow })));
  // In steps: what one timer has changed starts the next one.
  for (let waited = 0; waited < waitMs; waited += 100) {
    await act(async () => vi.advanceTimersByTimeAsync(100));
  }
  return { status: shown.status, names: shown.results.map(({ displayName }) => displayName) };
}

test('the phrase of the hidden folder never reaches the server, another long text does', async () => {
  useHiddenChatsStore.setState({
    verifier: {} as never,
    revealed: false,
    verifyPhrase: async (text) => text === PHRASE,
    tryReveal: async (text) => {
      useHiddenChatsStore.setState({ revealed: text === PHRASE });
      return text === PHRASE;
    },
  });
  await type(PHRASE);
  expect(onRevealed).toHaveBeenCalledOnce();
  await type('');
  await type(PHRASE); // once more, while the folder is open
  expect(asked).not.toHaveBeenCalled();
  expect(await type('Анна Каренина', 900)).toEqual({ status: 'idle', names: [] });
  expect(await type('Анна Каренина')).toEqual({ status: 'success', names: ['Анна Каренина'] });
});

test('people found before are not shown for another text', async () => {
  expect(await type('анна')).toEqual({ status: 'success', names: ['анна'] });
  expect(await type('')).toEqual({ status: 'idle', names: [] });
  expect(await type('тимур', 0)).toEqual({ status: 'loading', names: [] });
  await type('тимур');
  asked.mockImplementation(() => new Response('', { status: 500 }));
  expect(await type('лиза')).toEqual({ status: 'error', names: [] });
});
