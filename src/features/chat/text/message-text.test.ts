// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { getClipboard } from '@/platform/clipboard';
import { useThemeStore } from '@/store/theme-store';
import { openPage } from '../../../../tests/helpers/page';
import { MessageText } from './message-text';

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('@/ui/theme/host-scheme', () => ({}));
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@expo/vector-icons/Ionicons', () => ({ default: () => null }));

const { show } = openPage();
const context = { conversationId: 'chat', onPhonePress: () => {} };
const style = { color: '#000' };

test('code is a part of its sentence, and copied by a press', async () => {
  show(createElement(MessageText, { text: 'Пиши [m]npm start[/m] тут', style, context }));
  // A browser never breaks a button between two lines.
  expect(document.querySelector('button')).toBeNull();
  const code = [...document.querySelectorAll('span')].find((span) => span.textContent === 'npm start');
  code?.click();
  await vi.waitFor(async () => expect(await getClipboard()).toBe('npm start'));
});

test('a long text comes block by block, and its words do not each listen to the colour scheme', async () => {
  const listen = vi.spyOn(useThemeStore, 'subscribe');
  show(createElement(MessageText, { text: '[b]да[/b] '.repeat(3000), style, context }));
  const words = () => document.body.textContent?.match(/да/g)?.length ?? 0;
  expect(words()).toBeLessThan(3000);
  await vi.waitFor(async () => {
    await act(() => new Promise(requestAnimationFrame));
    expect(words()).toBe(3000);
  });
  expect(listen.mock.calls.length).toBeLessThan(10);
});
