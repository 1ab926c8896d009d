import { afterEach, expect, test, vi } from 'vitest';
import type { AppState } from '@/platform/app-state';

const storedItems = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => storedItems.get(key) ?? null,
  setItem: (key: string, text: string) => storedItems.set(key, text),
  removeItem: (key: string) => storedItems.delete(key),
});
afterEach(() => storedItems.clear());

/** Starts the app after the previous process was killed without notice. */
async function start(state: AppState) {
  vi.resetModules();
  const { setAppStateForTest, emitBeforeUnloadForTest } = await import('@/platform/app-state.node');
  setAppStateForTest(state);
  const { setActiveAccountScope } = await import('./account-scope');
  setActiveAccountScope('anna');
  const { createAccountStore } = await import('./account-store');
  const useDraft = createAccountStore(() => ({ text: '' }), {
    restoreAfterReload: { name: 'draft', fields: ['text'] },
  });
  return { setAppState: setAppStateForTest, leave: emitBeforeUnloadForTest, useDraft };
}

test('a draft survives when the app is killed in the background and then started for a notification', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Недописанное' });
  first.setAppState('background');
  await start('background');
  expect((await start('active')).useDraft.getState().text).toBe('Недописанное');
});

test('a draft is saved before the tab leaves for another site: some browsers drop later writes', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Недописанное' });
  first.leave();
  expect((await start('active')).useDraft.getState().text).toBe('Недописанное');
});

test('a message sent after switching to another app and back does not return as a draft', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Отправленное' });
  first.setAppState('background');
  first.setAppState('active');
  first.useDraft.setState({ text: '' });
  expect((await start('active')).useDraft.getState().text).toBe('');
});
