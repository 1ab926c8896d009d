// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { BotInfo } from '@/model/types/bots';
import type { MessageRow } from '@/model/types/timeline';
import { useBotStore } from '@/store/bot-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { BelowBubble } from './below-bubble';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('../bots/press-inline-button', () => ({}));
vi.mock('./via-bot-label', () => ({ hasAssistantCaption: () => false }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/api/bot-platform-api', () => ({ getBotInfo: () => Promise.reject(new Error('no bot')) }));

const { show } = openPage();

test.each([
  ['a bot in the group', 'member', true],
  ['a bot outside the group', 'guest', true],
  ['a person who typed the markup by hand', 'person', false],
])('buttons are displayed below a message from %s: %s', (_name, senderId, isShown) => {
  useBotStore.setState({ byKey: { guest: { info: {} as BotInfo, fetchedAt: Date.now() } } });
  const store = createStore(() => ({ people: { botIds: new Set(['member']) }, selectedIds: null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const botMarkup = { inline: [[{ kind: 'feed_share', text: 'OK', shareText: 'x', includeMedia: false }]] };
  const row = { messageId: 'm', senderId, isOwn: false, botMarkup } as unknown as MessageRow;
  show(
    createElement(ChatViewContext, { value: view }, createElement(BelowBubble, { row, hasAvatar: false })),
  );
  expect(document.body.textContent).toBe(isShown ? 'OK' : '');
});
