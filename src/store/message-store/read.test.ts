import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { useMessageStore } from '.';
import { applyPeerReadCursors, isOwnReadEcho, loadReadCursors, noteOwnRead } from './read';

test('what one account has read is still to be told for the next one', () => {
  setActiveAccountScope('anna');
  noteOwnRead('shared-chat', '20');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(true);
  expect(isOwnReadEcho('shared-chat', '21')).toBe(false);
  setActiveAccountScope('boris');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(false);
});

test('what somebody reads while the cursors are asked for stays read', async () => {
  const readAt = '2026-03-01T10:00:00.000Z';
  const readUpTo = (userId: string, sequence: string) => ({
    conversationId: 'chat',
    userId,
    sequence,
    readAt,
  });
  applyPeerReadCursors([readUpTo('boris', '5'), readUpTo('left', '5')]);
  vi.stubGlobal('fetch', async () => {
    applyPeerReadCursors([readUpTo('boris', '9'), readUpTo('eva', '9')]);
    return Response.json({ cursors: [{ userId: 'boris', lastReadSeq: '7', readAt }] });
  });
  await loadReadCursors('chat');
  vi.unstubAllGlobals();
  expect(useMessageStore.getState().readCursorsByConversation.chat).toEqual({
    boris: { lastReadSeq: '9', readAt },
    eva: { lastReadSeq: '9', readAt },
  });
});
