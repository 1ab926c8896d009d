// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import './reload-outdated-page.web';

const page = vi.hoisted(() => ({
  handleOutdatedBuild: (_build: string, _isNewRequest = true) => {},
  reload: vi.fn(() => new Promise<void>(() => {})),
}));
vi.mock('@/platform/outdated-build.web', () => ({
  onOutdatedBuild: (handle: typeof page.handleOutdatedBuild) => {
    page.handleOutdatedBuild = handle;
  },
}));
vi.mock('@/storage/reload-once', () => ({ reloadOnce: page.reload }));

const countAlerts = () => useAppAlertStore.getState().queue.length;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a new version does not end a call: the page asks first, and reloads on its own only after the call', async () => {
  useCallStore.getState().set({ phase: 'active' });
  page.handleOutdatedBuild('during a call');
  await vi.advanceTimersByTimeAsync(0);
  expect([page.reload.mock.calls.length, countAlerts()]).toEqual([0, 1]);
  useCallStore.getState().set({ phase: 'ended' });
  page.handleOutdatedBuild('during a call');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.reload).toHaveBeenCalledOnce();
});

test('a new version does not close a mini app, where unsaved input cannot be detected', async () => {
  page.reload.mockClear();
  useMiniAppStore.setState({ activeId: 'app' });
  page.handleOutdatedBuild('over a mini app');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.reload).not.toHaveBeenCalled();
  useMiniAppStore.getState().closeAll();
  page.handleOutdatedBuild('over a mini app');
  await vi.advanceTimersByTimeAsync(0);
  expect(page.reload).toHaveBeenCalledOnce();
});

test('a new version waits while the user is typing, however many requests fail in the meantime', async () => {
  page.reload.mockClear();
  for (let letter = 0; letter < 5; letter++) {
    document.body.dispatchEvent(new Event('beforeinput'));
    page.handleOutdatedBuild('while typing');
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(page.reload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5000);
  // The alert is still the one from the call.
  expect([page.reload.mock.calls.length, countAlerts()]).toEqual([1, 1]);
});

const NAME = '<input value="Семья">';
const EMPTY = '<textarea></textarea>';
const SEARCH = '<input enterkeyhint="search" value="Игорь">';

test.each([
  ['a half-filled form keeps the page', NAME, true],
  ['a half-filled form keeps the page even if its last field was cleared again', NAME + EMPTY, true],
  [
    'a form that the app has filled in does not keep the page',
    `${EMPTY}<input id="prefilled" value="Игорь">`,
    false,
  ],
  ['a search in progress keeps the page', SEARCH, true],
  ['an abandoned search does not keep the page', SEARCH + EMPTY, false],
])('%s', async (_what, fields, keepsPage) => {
  page.reload.mockClear();
  useAppAlertStore.setState({ queue: [] });
  document.body.innerHTML = fields;
  for (const field of document.querySelectorAll(':not(#prefilled)')) {
    field.dispatchEvent(new Event('beforeinput'));
    await vi.advanceTimersByTimeAsync(100);
  }
  page.handleOutdatedBuild(fields, true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([page.reload.mock.calls.length, countAlerts()]).toEqual(keepsPage ? [0, 1] : [1, 0]);
  document.body.innerHTML = '';
});

test('a user who postponed the reload is asked again when opening something that is missing, but not on retries', async () => {
  page.reload.mockResolvedValue(); // the page stays
  useAppAlertStore.setState({ queue: [] });
  const countAlertsAfter = async (...requests: boolean[]) => {
    for (const isNewRequest of requests) page.handleOutdatedBuild('kept', isNewRequest);
    await vi.advanceTimersByTimeAsync(20_000); // the user has stopped typing
    const count = countAlerts();
    useAppAlertStore.getState().shift();
    return count;
  };
  expect(await countAlertsAfter(false, false)).toBe(0); // the tests above have asked already
  expect(await countAlertsAfter(true, false, true)).toBe(1);
  expect(await countAlertsAfter(false)).toBe(0);
  expect(await countAlertsAfter(true)).toBe(1);
});
