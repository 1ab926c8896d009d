import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { expireLocalMessages, upsertMessages } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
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

test('a snapshot is not shown if a message in its chat expired before the snapshots were read', async () => {
  const account = signInNewUser();
  await upsertMessages([message(1, { expiresAt: '2026-03-01T10:00:00.000Z' })]);
  await putChatOpenSnapshot('chat', 'key', paint, beginChatOpenSnapshot('chat'));
  for (const scope of [null, account]) setActiveAccountScope(scope);
  await expireLocalMessages('2026-03-01T10:00:00.000Z');
  await hydrateChatOpenSnapshots();
  expect(getChatOpenSnapshot('chat', 'key')).toBeNull();
});
