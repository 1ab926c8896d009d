import { expect, test, vi } from 'vitest';

test('an event received by a frozen page does not block other tabs', async () => {
  const page = new EventTarget();
  vi.stubGlobal('document', page);
  const { withCrossTabLock } = await import('./cross-tab-lock.web');
  const task = vi.fn(async () => {});
  page.dispatchEvent(new Event('freeze'));
  const result = withCrossTabLock('session', task);
  await navigator.locks.request('kestrup-session', async () => {}); // as another tab does
  expect(task).not.toHaveBeenCalled();
  page.dispatchEvent(new Event('resume'));
  await result;
  expect(task).toHaveBeenCalled();
});
