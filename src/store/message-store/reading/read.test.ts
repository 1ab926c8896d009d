import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { openAccountStores } from '@/core/account-store';
import { upsertLocalConversations } from '@/storage/conversations';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '..';
import { applyPeerReadCursors, loadReadCursors } from './read';

const readAt = '2026-03-01T10:00:00.000Z';
const readUpTo = (userId: string, sequence: string, conversationId = 'chat') => {
  return { conversationId, userId, sequence, readAt };
};
const cursors = () => useMessageStore.getState().readCursorsByConversation;

test('messages read while the cursors are being requested stay read', async () => {
  applyPeerReadCursors([readUpTo('boris', '5'), readUpTo('former-member', '5')]);
  vi.stubGlobal('fetch', async () => {
    applyPeerReadCursors([readUpTo('boris', '9'), readUpTo('eva', '9')]);
    return Response.json({ cursors: [{ userId: 'boris', lastReadSeq: '7', readAt }] });
  });
  await loadReadCursors('chat');
  vi.unstubAllGlobals();
  expect(cursors().chat).toEqual({
    boris: { lastReadSeq: '9', readAt },
    eva: { lastReadSeq: '9', readAt },
  });
});

test('after a start the device knows how far the other person of a chat has read', async () => {
  const ownId = signInNewUser();
  await upsertLocalConversations([chat(), chat({ conversationId: 'group', type: 'group' })]);
  applyPeerReadCursors([readUpTo('boris', '10'), readUpTo('boris', '10', 'group')]);
  applyPeerReadCursors([readUpTo('boris', '9')]);
  setActiveAccountScope(null);
  expect(cursors()).toEqual({});
  setActiveAccountScope(ownId);
  const close = openAccountStores();
  await vi.waitFor(() => expect(cursors()).toEqual({ chat: { boris: { lastReadSeq: '10', readAt } } }));
  close();
});
