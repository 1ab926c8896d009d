import { afterEach, expect, test, vi } from 'vitest';
import type { AppState } from '@/platform/app-state';

const notes = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => notes.get(key) ?? null,
  setItem: (key: string, text: string) => notes.set(key, text),
  removeItem: (key: string) => notes.delete(key),
});
afterEach(() => notes.clear());

/** Whatever ran before has ended without a word. */
async function start(state: AppState) {
  vi.resetModules();
  const { setAppStateForTest, leavePageForTest } = await import('@/platform/app-state.node');
  setAppStateForTest(state);
  const { setActiveAccountScope } = await import('./account-scope');
  setActiveAccountScope('anna');
  const { createAccountStore } = await import('./account-store');
  const useDraft = createAccountStore(() => ({ text: '' }), { reload: { name: 'draft', fields: ['text'] } });
  return { tell: setAppStateForTest, leave: leavePageForTest, useDraft };
}

test('half a text outlives the end of an app in the background, and a start for a notification', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Недописанное' });
  first.tell('background');
  await start('background');
  expect((await start('active')).useDraft.getState().text).toBe('Недописанное');
});

test('half a text is kept before another site follows: some browsers forget what is written later', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Недописанное' });
  first.leave();
  expect((await start('active')).useDraft.getState().text).toBe('Недописанное');
});

test('what was sent after a look at another app does not come back', async () => {
  const first = await start('active');
  first.useDraft.setState({ text: 'Отправленное' });
  first.tell('background');
  first.tell('active');
  first.useDraft.setState({ text: '' });
  expect((await start('active')).useDraft.getState().text).toBe('');
});
