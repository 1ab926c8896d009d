import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setOnlineForTest } from '@/platform/network.node';
import { type HistorySearchMatch, useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { changeSearch, openChatSearch } from './open-search';
import { runSearch } from './run-search';

type SearchReport = (found: HistorySearchMatch[], hasMore: boolean) => void;
const searchConversationHistory = vi.fn(async (..._request: unknown[]) => true);
const matches = (...ids: string[]) => ids.map((messageId) => ({ messageId }) as HistorySearchMatch);
let view: ChatView;

beforeEach(() => {
  vi.useFakeTimers();
  searchConversationHistory.mockClear();
  useMessageStore.setState({ searchConversationHistory });
  view = { store: createStore(() => ({ search: null })), context: () => ({}) } as unknown as ChatView;
  openChatSearch(view);
});
afterEach(() => void vi.useRealTimers());

const search = () => view.store.getState().search!;
const report = (found: HistorySearchMatch[], hasMore: boolean, run = 0) =>
  (searchConversationHistory.mock.calls[run]![2] as SearchReport)(found, hasMore);

test('typing without a pause starts a single search, and blank text starts none', () => {
  let stop = runSearch(view, '  ');
  for (const text of ['д', 'да', ' дача ']) {
    vi.advanceTimersByTime(299);
    stop();
    stop = runSearch(view, text);
  }
  expect(search().status).toBe('loading');
  vi.advanceTimersByTime(300);
  expect(searchConversationHistory.mock.calls.map(([, text]) => text)).toEqual(['дача']);
});

test('the first matches trigger one jump; later ones keep the displayed match', () => {
  const stop = runSearch(view, 'дача');
  vi.advanceTimersByTime(300);
  report([], true);
  expect(search().jumps).toBe(0);
  report(matches('9', '7'), true);
  expect(search()).toMatchObject({ activeIndex: 0, jumps: 1 });
  changeSearch(view, () => ({ activeIndex: 1 }));
  report(matches('9', '8', '7'), false);
  expect(search()).toMatchObject({ activeIndex: 2, jumps: 1, status: 'success' });

  stop();
  runSearch(view, 'дачный');
  vi.advanceTimersByTime(300);
  report(matches('1'), true);
  expect(search().matches).toHaveLength(3);
  report(matches('9', '7'), false, 1);
  expect(search()).toMatchObject({ activeIndex: 0, jumps: 2 });
});

test('an offline search fails instead of finding nothing, and restarts once back online', async () => {
  searchConversationHistory.mockResolvedValueOnce(false);
  const stop = runSearch(view, 'дача');
  await vi.advanceTimersByTimeAsync(300);
  expect(search()).toMatchObject({ status: 'error' });
  setOnlineForTest(true);
  expect(search()).toMatchObject({ status: 'loading' });
  expect(searchConversationHistory).toHaveBeenCalledTimes(2);
  stop();
});

test('a search interrupted by a lost connection continues when reconnected, and keeps the displayed match', async () => {
  searchConversationHistory.mockImplementationOnce(async (...request) => {
    (request[2] as SearchReport)(matches('9', '7'), false);
    return false;
  });
  const stop = runSearch(view, 'дача');
  await vi.advanceTimersByTimeAsync(300);
  changeSearch(view, () => ({ activeIndex: 1 }));
  setOnlineForTest(true);
  for (const found of [matches('11'), matches('11', '9')]) {
    report(found, true, 1);
    expect(search()).toMatchObject({ matches: matches('9', '7'), activeIndex: 1, status: 'loading' });
  }
  const allMatches = matches('11', '9', '7');
  report(allMatches, false, 1);
  expect(search()).toMatchObject({ matches: allMatches, activeIndex: 2, jumps: 1, status: 'success' });
  stop();
});
