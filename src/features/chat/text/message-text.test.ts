// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { getClipboard } from '@/platform/clipboard';
import { openPage } from '../../../../tests/helpers/page';
import { MessageText } from './message-text';

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('@/ui/theme/host-scheme', () => ({}));
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@expo/vector-icons/Ionicons', () => ({ default: () => null }));

const { show } = openPage();

test('code is a part of its sentence, and copied by a press', async () => {
  const context = { conversationId: 'chat', onPhonePress: () => {} };
  show(createElement(MessageText, { text: 'Пиши [m]npm start[/m] тут', style: { color: '#000' }, context }));
  // A browser never breaks a button between two lines.
  expect(document.querySelector('button')).toBeNull();
  const code = [...document.querySelectorAll('span')].find((span) => span.textContent === 'npm start');
  code?.click();
  await vi.waitFor(async () => expect(await getClipboard()).toBe('npm start'));
});
