import { beforeEach, expect, test, vi } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { openedUrls } from '@/platform/links.node';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { openMiniAppInternalLink, showPopup } from './client-actions';
import { createScreenActions } from './screen-actions';

const push = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({ router: { push } }));
vi.mock('@/features/chat-actions/chat-actions', () => ({ clearHistory: vi.fn() }));
vi.mock('@/store/message-store', () => ({ resetPreviewToLatestLocal: vi.fn() }));

const alerts = () => useAppAlertStore.getState().queue;
/** Taps a button the way the alert host does. */
function press(index: number) {
  const [first] = alerts();
  useAppAlertStore.getState().shift();
  first?.buttons[index]?.onPress?.();
}
const session = { sessionId: 's', botUserId: 'bot', mode: '' } as MiniAppSession;

beforeEach(() => {
  push.mockReset();
  useAppAlertStore.setState({ queue: [] });
  useMiniAppStore.getState().closeAll();
  useMiniAppStore.getState().open(session);
});

test.each([
  ['/@echo_bot?startapp=a%20b', { username: 'echo_bot', startapp: 'a b' }],
  ['/echo_bot?startapp=', { username: 'echo_bot', startapp: '' }],
  ['/Igor?x=1', { username: 'Igor' }],
  ['/@ab', null],
  ['/a-b-c', null],
  ['/chats/abc', null],
  ['https://a.example/@echo_bot', null],
])('the link %s opens the profile %j, or nothing if null', (path, params) => {
  expect(openMiniAppInternalLink(path)).toBe(params !== null);
  expect(push.mock.calls).toEqual(params ? [[{ pathname: '/profile/u/[username]', params }]] : []);
  expect(useMiniAppStore.getState().minimized).toBe(params !== null);
});

test('popup buttons are labelled by type, and only one popup can be open', async () => {
  const popup = (...types: string[]) =>
    showPopup(
      's',
      '',
      'text',
      types.map((type) => ({ id: type, type, text: type === 'destructive' ? '' : 'x' })),
    );
  const firstChoice = popup('ok', 'cancel', 'destructive');
  expect(alerts()[0]?.buttons.map(({ text, style }) => [text, style])).toEqual([
    ['OK', 'default'],
    ['Отмена', 'cancel'],
    ['OK', 'destructive'],
  ]);
  expect(await popup('ok')).toBeNull();
  expect(alerts()).toHaveLength(1);
  press(2);
  expect(await firstChoice).toBe('destructive');

  const secondChoice = popup('__proto__', 'constructor'); // no labels, but properties of every object
  expect(alerts()[0]?.buttons.map(({ text }) => text)).toEqual(['x', 'x']);
  useAppAlertStore.getState().withdraw('s');
  expect([await secondChoice, alerts()]).toEqual([null, []]);
});

test('of several links opened at once only the first is followed, and none while the mini app is hidden', () => {
  const { openExternalLink, openInternalLink } = createScreenActions('s', async () => null);
  useMiniAppStore.getState().minimize();
  openExternalLink('https://hidden.example');
  useMiniAppStore.getState().restore();
  for (const page of ['one', 'two', 'three']) openExternalLink(`https://${page}.example`);
  openInternalLink('/@echo_bot');
  expect([openedUrls, push.mock.calls]).toEqual([['https://one.example'], []]);
});

test('a page cannot show a popup over a call', async () => {
  useCallStore.getState().set({ phase: 'incoming' });
  expect(await createScreenActions('s', vi.fn()).showPopup('', 'text', [])).toBeNull();
  useCallStore.getState().reset();
});

test('a page that opens one dialog after another leaves the user time to close the mini app', async () => {
  vi.useFakeTimers();
  const actions = () => createScreenActions('s', async () => null); // recreated on every render
  const openDialogsForever = async (): Promise<void> => {
    await actions().showPopup('', 'text', [{ id: 'ok', type: 'ok', text: '' }]);
    await actions().shareToFeed('text');
    return openDialogsForever();
  };
  void openDialogsForever();
  let dialogCount = 0;
  let msWithoutDialog = 0;
  for (let time = 0; time < 8000; time += 100) {
    if (alerts().length > 0) {
      dialogCount += 1;
      press(0);
    } else msWithoutDialog += 100;
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(dialogCount).toBeLessThan(5);
  expect(msWithoutDialog).toBeGreaterThan(7000);
  vi.useRealTimers();
});
