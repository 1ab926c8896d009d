// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { Space } from '@/model/types/spaces';
import { useConversationListStore } from '@/store/conversation-list-store';
import { openPage } from '../../../../tests/helpers/page';
import { type SpaceActions, useSpaceActions } from './use-space-actions';

const navigation = vi.hoisted(() => ({ openChatScreen: vi.fn(), openOrDraftDirectChat: vi.fn() }));
vi.mock('@/features/navigation/open-chat', () => navigation);

const { show } = openPage();
let actions: SpaceActions;

function Page() {
  actions = useSpaceActions({ id: 'second' } as Space);
  return null;
}

test('a member of two spaces opens the notices of the displayed one', async () => {
  const notices = (spaceId: string) => ({ type: 'system', spaceId, conversationId: `notices of ${spaceId}` });
  useConversationListStore.setState({ conversations: ['first', 'second'].map(notices) as never });
  show(createElement(Page));
  await act(() => actions.openNotices());
  expect(navigation.openChatScreen).toHaveBeenCalledExactlyOnceWith('notices of second');
});
