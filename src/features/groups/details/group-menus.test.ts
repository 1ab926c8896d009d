// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { ActionMenuItem } from '@/ui/action-menu';
import { openPage } from '../../../../tests/helpers/page';
import { GroupMenus } from './group-menus';

vi.mock('expo-router', () => ({ useRouter: () => ({}) }));
vi.mock('@/features/chat-actions/auto-delete-menu', () => ({}));
vi.mock('@/features/notifications/notification-settings-menu', () => ({}));
vi.mock('@/ui/action-menu', () => ({
  ActionMenu: ({ items }: { items: (ActionMenuItem | false)[] }) =>
    items.map((item) => (item ? item.label : '')).join(),
}));

const { show } = openPage();

test.each([false, true])('auto-delete is offered for groups only (channel: %s)', (isChannel) => {
  const detail = { id: 'club', isChannel, myRole: 'OWNER' } as ConversationDetail;
  const leaveOrDelete = { confirmLeave: () => {}, confirmDelete: () => {} };
  const menu = { kind: 'more' } as const;
  const muteSettings = {} as never;
  show(
    createElement(GroupMenus, {
      menu,
      detail,
      muteSettings,
      leaveOrDelete,
      setMenu: () => {},
      onChanged: () => {},
    }),
  );
  expect(document.body.textContent!.includes('Автоудаление')).toBe(!isChannel);
});
