import { expect, test, vi } from 'vitest';
import { isDatabaseHeldElsewhere } from './sql.web';

vi.mock('./sql-in-worker', async () => {
  const { holdForThisPage } = await import('./cross-tab-lock.web');
  return { holdFiles: () => holdForThisPage('database-files') };
});

test('the files are taken while another tab is open, but not by one that is just closing', async () => {
  const { promise: closed, resolve: close } = Promise.withResolvers<void>();
  void navigator.locks.request('kestrup-database-files', () => closed);
  expect(await isDatabaseHeldElsewhere()).toBe(true);
  setTimeout(close, 150);
  expect(await isDatabaseHeldElsewhere()).toBe(false);
  expect(await isDatabaseHeldElsewhere()).toBe(false); // this tab's now
});
