import { beforeEach, expect, test } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { useMiniAppStore } from './mini-app-store';

const app = (botUserId: string, mode = 'expanded') =>
  ({ sessionId: `${botUserId} session`, botUserId, mode }) as MiniAppSession;
const store = () => useMiniAppStore.getState();
const getState = () => ({
  open: store().entries.map(({ session, reloadKey }) => `${session.botUserId} ${reloadKey}`),
  front: store().activeId,
  isInBar: store().minimized,
});

beforeEach(() => store().closeAll());

test('up to three mini apps stay open, one per bot', () => {
  for (const bot of ['a', 'b', 'c', 'b', 'd']) store().open(app(bot));
  expect(getState()).toEqual({ open: ['c 1', 'b 2', 'd 1'], front: 'd session', isInBar: false });
  store().activate('c session');
  store().activate('nobody');
  expect(getState()).toEqual({ open: ['b 2', 'd 1', 'c 1'], front: 'c session', isInBar: false });
});

test('when the mini app in front closes, the others wait in the bar', () => {
  store().open(app('a'));
  store().open(app('b'));
  store().close('a session');
  expect(getState()).toEqual({ open: ['b 1'], front: 'b session', isInBar: false });
  store().open(app('a'));
  store().close();
  expect(getState()).toEqual({ open: ['b 1'], front: 'b session', isInBar: true });
  store().close();
  expect(getState()).toEqual({ open: [], front: null, isInBar: false });
});

test('reloading a page resets everything it has requested', () => {
  store().open(app('a', 'fullscreen'));
  store().updateUi({ ready: true, fullscreen: false });
  store().reload();
  expect(store().entries[0]).toMatchObject({ ui: { ready: false, fullscreen: true }, reloadKey: 2 });
});

test('only the last launch counts', () => {
  const launch = { botUserId: 'a', botName: null, botAvatarUri: null };
  const first = store().startLaunching(launch);
  const second = store().startLaunching(launch);
  store().failLaunching(first, 'поздно');
  store().clearLaunching(first);
  expect(store().launching).toMatchObject({ id: second, error: null });
  store().clearLaunching();
  expect(store().launching).toBeNull();
});
