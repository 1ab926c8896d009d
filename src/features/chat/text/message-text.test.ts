// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { getClipboard } from '@/platform/clipboard';
import { settings } from '@/settings';
import { usePhoneMenuStore } from '@/store/phone-menu-store';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../../tests/helpers/page';
import { MessageText } from './message-text';

vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('@/ui/text-long-press', () => import('@/ui/text-long-press.web' as string));
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/icon-sets', () => ({ Ionicons: () => null }));

const { show } = openPage();
const context = { conversationId: 'chat', onPhonePress: () => {} };
const style = { color: '#000' };

test('inline code is part of its sentence, and a tap copies it', async () => {
  show(createElement(MessageText, { text: 'Пиши [m]npm start[/m] тут', style, context }));
  // Browsers never wrap a button across lines.
  expect(document.querySelector('button')).toBeNull();
  const code = [...document.querySelectorAll('span')].find((span) => span.textContent === 'npm start');
  code?.click();
  await vi.waitFor(async () => expect(await getClipboard()).toBe('npm start'));
});

test.each([
  ['+7 (900) 123-45-67', { kind: 'phone', phone: '+7 (900) 123-45-67' }],
  ['anna@example.com', { kind: 'email', phone: 'anna@example.com' }],
  ['www.example.com/a', { kind: 'link', phone: 'www.example.com/a', openUrl: 'https://www.example.com/a' }],
  [`${settings.shortLinkSite}/@anna`, null],
])('a long press on %s opens the menu %j, unless the finger moves', (text, menu) => {
  vi.useFakeTimers();
  show(createElement(MessageText, { text: `Вот: ${text}.`, style, context }));
  const target = document.querySelector('[role=link]')!;
  const touch = (type: string, pageX: number) => {
    const changedTouches = [
      { identifier: 1, target, pageX, pageY: 20, clientX: pageX, clientY: 20, force: 1 },
    ];
    const touches = type === 'touchcancel' ? [] : changedTouches;
    const event = new Event(type, { bubbles: true, cancelable: true });
    target.dispatchEvent(Object.assign(event, { touches, changedTouches }));
  };
  touch('touchstart', 10);
  touch('touchmove', 40);
  vi.advanceTimersByTime(600);
  expect(usePhoneMenuStore.getState().menu).toBeNull();
  touch('touchcancel', 40);
  touch('touchstart', 10);
  vi.advanceTimersByTime(600);
  vi.useRealTimers();
  const opened = usePhoneMenuStore.getState().menu;
  usePhoneMenuStore.getState().close();
  if (menu) expect(opened).toMatchObject({ ...menu, x: 10, y: 20 });
  else expect(opened).toBeNull();
  touch('touchcancel', 10);
});

test('a long text renders block by block, and its words do not each subscribe to the colour scheme', async () => {
  const subscribe = vi.spyOn(useThemeStore, 'subscribe');
  show(createElement(MessageText, { text: '[b]да[/b] '.repeat(600), style, context }));
  const words = () => document.body.textContent?.match(/да/g)?.length ?? 0;
  expect(words()).toBeLessThan(600);
  await vi.waitFor(async () => {
    await act(() => new Promise(requestAnimationFrame));
    expect(words()).toBe(600);
  });
  expect(subscribe.mock.calls.length).toBeLessThan(10);
});
