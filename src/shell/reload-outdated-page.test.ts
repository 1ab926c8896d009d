// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import './reload-outdated-page.web';

const page = vi.hoisted(() => ({
  handleOld: (_build: string, _isAskedAnew = true) => {},
  begin: vi.fn(() => new Promise<void>(() => {})),
}));
vi.mock('@/platform/outdated-build.web', () => ({
  onOutdatedBuild: (handle: typeof page.handleOld) => {
    page.handleOld = handle;
  },
}));
vi.mock('@/storage/reload-once', () => ({ reloadOnce: page.begin }));

const questions = () => useAppAlertStore.getState().queue.length;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a new version does not end a call: the page asks first, and reloads on its own only after the call', async () => {
  useCallStore.getState().set({ phase: 'active' });
  page.handleOld('during a call');
  await vi.advanceTimersByTimeAsync(0);
  expect([page.begin.mock.calls.length, questions()]).toEqual([0, 1]);
  useCallStore.getState().set({ phase: 'ended' });
  page.handleOld('during a call');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.begin).toHaveBeenCalledOnce();
});

test('a new version does not close a mini app, where unsaved input cannot be detected', async () => {
  page.begin.mockClear();
  useMiniAppStore.setState({ activeId: 'app' });
  page.handleOld('over a mini app');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.begin).not.toHaveBeenCalled();
  useMiniAppStore.getState().closeAll();
  page.handleOld('over a mini app');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.begin).toHaveBeenCalledOnce();
});

test('a new version waits while the user is typing, however much fails in the meantime', async () => {
  page.begin.mockClear();
  for (let letter = 0; letter < 5; letter++) {
    document.body.dispatchEvent(new Event('beforeinput'));
    page.handleOld('while somebody writes');
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(page.begin).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5000);
  expect([page.begin.mock.calls.length, questions()]).toEqual([1, 1]);
});

const NAME = '<input value="Семья">';
const EMPTY = '<textarea></textarea>';
const SEARCH = '<input enterkeyhint="search" value="Игорь">';

test.each([
  ['a half-filled form keeps the page', NAME, true],
  ['a half-filled form keeps the page even if its last field was cleared again', NAME + EMPTY, true],
  [
    'a form that the app has filled in does not keep the page',
    `${EMPTY}<input id="own" value="Игорь">`,
    false,
  ],
  ['a search in progress keeps the page', SEARCH, true],
  ['an abandoned search does not keep the page', SEARCH + EMPTY, false],
])('%s', async (_what, fields, isKept) => {
  page.begin.mockClear();
  useAppAlertStore.setState({ queue: [] });
  document.body.innerHTML = fields;
  for (const field of document.querySelectorAll(':not(#own)')) {
    field.dispatchEvent(new Event('beforeinput'));
    await vi.advanceTimersByTimeAsync(100);
  }
  page.handleOld(fields, true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([page.begin.mock.calls.length, questions()]).toEqual(isKept ? [0, 1] : [1, 0]);
  document.body.innerHTML = '';
});

test('a user who keeps the old page is asked again on opening something missing, but not while it is loading', async () => {
  page.begin.mockResolvedValue(); // cancelled
  useAppAlertStore.setState({ queue: [] });
  const askedAfter = async (...missed: boolean[]) => {
    for (const isAskedAnew of missed) page.handleOld('kept', isAskedAnew);
    await vi.advanceTimersByTimeAsync(20_000); // the user has stopped typing
    const asked = questions();
    useAppAlertStore.getState().shift();
    return asked;
  };
  expect(await askedAfter(false, false)).toBe(0);
  expect(await askedAfter(true, false, true)).toBe(1);
  expect(await askedAfter(false)).toBe(0);
  expect(await askedAfter(true)).toBe(1);
});
