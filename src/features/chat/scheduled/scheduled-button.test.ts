// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { useDraftStore } from '@/store/draft-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { ScheduledButton } from './scheduled-button';

vi.mock('expo-router', () => ({ router: {}, useRouter: () => ({}) }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));

const { show } = openPage();

test.each([
  ['is displayed for an unfinished edit of a message that no longer exists', 'Уже', 1],
  ['disappears with the last message if its edit has changed nothing', 'Пора', 0],
])('the button for scheduled messages %s', (_, text, count) => {
  useDraftStore.setState({ editsForLater: { chat: { id: 'gone', text, before: 'Пора' } } });
  const view = { chatId: 'chat', store: createStore(() => ({ detail: null })) } as unknown as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(ScheduledButton)));
  expect(document.querySelectorAll('[aria-label="Отложенные сообщения"]')).toHaveLength(count);
});
