import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import {
  beginChatOpenSnapshot,
  getChatOpenSnapshot,
  hydrateChatOpenSnapshots,
  putChatOpenSnapshot,
} from './chat-open-snapshots';

const paint = {
  rows: [],
  hasMoreOlder: false,
  hasMoreNewer: false,
  unreadAnchorSequence: null,
  unreadAnchorPending: false,
  unreadCount: 0,
};

test('snapshots stay with their account, even if it signs out while they are being read', async () => {
  setActiveAccountScope('anna');
  await putChatOpenSnapshot('chat', 'key', paint, beginChatOpenSnapshot('chat'));
  setActiveAccountScope(null);
  setActiveAccountScope('anna');
  const hydration = hydrateChatOpenSnapshots();
  setActiveAccountScope(null);
  await hydration;
  expect(getChatOpenSnapshot('chat', 'key')).toBeNull();
  setActiveAccountScope('anna');
  await hydrateChatOpenSnapshots();
  expect(getChatOpenSnapshot('chat', 'key')).toEqual(paint);
});
