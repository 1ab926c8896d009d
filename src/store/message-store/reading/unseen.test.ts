// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { signInNewUser } from '@/storage/test-fixtures';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { openPage } from '../../../../tests/helpers/page';
import { useMessageStore, useUnseenCounts } from '..';

const { show } = openPage();

const counts: number[] = [];
function Row() {
  counts.push(useUnseenCounts((countUnseen) => countUnseen({ conversationId: 'chat', unreadCount: 3 })));
  return null;
}

test('the unread count of other topics is corrected when a seen message expires', () => {
  signInNewUser();
  const showChat = (isDeleted: boolean) => {
    const rows = [{ sequence: '4', isDeleted }, { sequence: '3' }] as MessageRow[];
    useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  };
  const { seed, markRead } = useBotThreadReadStore.getState();
  seed('chat', 1n);
  markRead('chat', new Set([4n]));
  showChat(false);
  show(createElement(Row));
  act(() => showChat(true)); // the server had already stopped counting it
  expect(counts).toEqual([2, 3]);
});
