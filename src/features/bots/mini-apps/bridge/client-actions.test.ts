import { beforeEach, expect, test, vi } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { useAppAlertStore } from '@/store/alert-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { closeMiniApp, confirmAndShareToFeed, openMiniAppInternalLink, showPopup } from './client-actions';

const push = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({ router: { push } }));
vi.mock('@/features/chat-actions/chat-actions', () => ({ clearHistory: vi.fn() }));
const publish = vi.hoisted(() => vi.fn());
vi.mock('@/store/publish-to-feed', () => ({ publishToGlobalFeed: publish }));
vi.mock('@/store/message-store', () => ({ resetPreviewToLatestLocal: vi.fn() }));

const alerts = () => useAppAlertStore.getState().queue;
const app = { sessionId: 's', botUserId: 'bot', mode: '' } as MiniAppSession;

beforeEach(() => {
  push.mockReset();
  useAppAlertStore.setState({ queue: [] });
  useMiniAppStore.getState().closeAll();
  useMiniAppStore.getState().open(app);
});

test.each([
  ['/@echo_bot?startapp=a%20b', { username: 'echo_bot', startapp: 'a b' }],
  ['/echo_bot?startapp=', { username: 'echo_bot', startapp: '' }],
  ['/Igor?x=1', { username: 'Igor' }],
  ['/@ab', null],
  ['/a-b-c', null],
  ['/chats/abc', null],
  ['https://a.example/@echo_bot', null],
])('%s leads to %j', (path, params) => {
  expect(openMiniAppInternalLink(path)).toBe(params !== null);
  expect(push.mock.calls).toEqual(params ? [[{ pathname: '/profile/u/[username]', params }]] : []);
  expect(useMiniAppStore.getState().minimized).toBe(params !== null);
});

test('a popup names its buttons by their kind, and answers with the pressed one or none', async () => {
  const popup = () =>
    showPopup('', 'text', [
      { id: 'a', type: 'ok', text: 'x' },
      { id: 'b', type: 'cancel', text: 'x' },
      { id: 'c', type: 'destructive', text: '' },
    ]);
  const answers = [popup(), popup()];
  const [first, second] = alerts();
  expect(first?.buttons.map(({ text, style }) => [text, style])).toEqual([
    ['OK', 'default'],
    ['Отмена', 'cancel'],
    ['OK', 'destructive'],
  ]);
  first?.buttons[2]?.onPress?.();
  second?.options?.onDismiss?.();
  expect(await Promise.all(answers)).toEqual(['c', null]);
});

test('an app that wishes so is closed after a question only, or by itself', () => {
  useMiniAppStore.getState().updateUi({ closingConfirmation: true });
  closeMiniApp('s');
  expect(useMiniAppStore.getState().entries).toHaveLength(1);
  alerts()[0]?.buttons[1]?.onPress?.();
  expect(useMiniAppStore.getState().entries).toHaveLength(0);

  useMiniAppStore.getState().open(app);
  useMiniAppStore.getState().updateUi({ closingConfirmation: true });
  closeMiniApp('s', true);
  expect([useMiniAppStore.getState().entries.length, alerts().length]).toEqual([0, 1]);
});

test('nothing is published without a word of the user', async () => {
  publish.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('offline'));
  const answers = [1, 2, 3].map(() => confirmAndShareToFeed('text'));
  const [first, second, third] = alerts();
  first?.buttons[0]?.onPress?.();
  expect(publish).not.toHaveBeenCalled();
  second?.buttons[1]?.onPress?.();
  third?.buttons[1]?.onPress?.();
  expect(await Promise.all(answers)).toEqual(['cancelled', 'published', 'failed']);
});
