import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { chat } from '@/storage/test-fixtures';
import type { ActionMenuItem } from '@/ui/action-menu';
import { ChatRowMenuLayer } from './chat-row-menu';
import type { ChatRowMenu } from './use-chat-row-menu';

let items: ActionMenuItem[] = [];
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native', () => ({ useWindowDimensions: () => ({ height: 800 }) }));
vi.mock('@/features/notifications/notification-settings-menu', () => ({}));
vi.mock('@/ui/action-menu', () => ({
  ActionMenu: (menu: { items: ActionMenuItem[] }) => {
    items = menu.items;
    return null;
  },
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test.each([
  ['main', 'OWNER', true],
  ['archived', 'OWNER', false],
  ['archived', 'MEMBER', true],
] as const)(
  'in the menu of %s chats, a channel %s can hide the channel: %s',
  async (folder, myRole, expected) => {
    const target = { chat: chat({ type: 'group', isChannel: true, myRole }), pageY: 0 };
    const menu = { target } as ChatRowMenu;
    await act(async () => createRoot().render(createElement(ChatRowMenuLayer, { menu, folder })));
    expect(items.some(({ label }) => label === 'Скрыть чат')).toBe(expected);
  },
);
