import { beforeEach, expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import type { MessageRow } from '@/model/types/timeline';
import {
  hideMessagesLocally,
  rewriteMessages,
  setLocalReaction,
  updateMessageDiscussion,
  updatePendingOutgoingStatus,
  upsertMessages,
  upsertPendingOutgoing,
  writeViews,
} from '@/storage/messages';
import { message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useMessageStore } from '..';
import { purgeExpiredLocalMessages } from '../arriving/expiry-sweep';
import { viewOf } from '../decode';

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const rows = () => useMessageStore.getState().byConversation.chat!.rows;
const first = message(1, { senderId: 'boris', expiresAt: '2020-05-01' });
const second = message(2, { senderId: 'boris', prevSequence: '1' });
const text = (renderText: string) => ({ renderText, decodeStatus: 'decoded' as const });

beforeEach(async () => {
  signInNewUser();
  await upsertMessages([first, second]);
  await writeViews([viewOf(first, text('раз')), viewOf(second, text('два'))]);
  await useMessageStore.getState().openConversation(context, { localOnly: true, atEnd: true });
});

test.each<[string, () => Promise<unknown>, Partial<MessageRow> | undefined]>([
  [
    'an edit',
    () =>
      rewriteMessages([
        { changes: { ciphertext: 'x', editedAt: '2026-04-01' }, view: viewOf(first, text('один')) },
      ]),
    { renderText: 'один', editedAt: '2026-04-01' },
  ],
  [
    'a reaction',
    () => setLocalReaction('message-1', 'boris', '👍'),
    { reactions: [{ userId: 'boris', emoji: '👍' }] },
  ],
  ['a comment', () => updateMessageDiscussion('message-1', 'talk', 1), { discussionCommentCount: 1 }],
  ['the expiry of a message', purgeExpiredLocalMessages, { isDeleted: true, renderText: null }],
  ['hiding a message', () => hideMessagesLocally(['message-1']), undefined],
])('%s appears as soon as it is stored, and re-renders only that row', async (_, write, expected) => {
  const [otherRow, changedRow] = rows();
  await write();
  await vi.waitFor(() => expect(rows()[1]).not.toBe(changedRow));
  if (expected) expect(rows()[1]).toMatchObject(expected);
  expect(rows()).toHaveLength(expected ? 2 : 1);
  expect(rows()[0]).toBe(otherRow);
});

test('an unsent message keeps its position when sending fails', async () => {
  for (const id of ['first', 'second']) await upsertPendingOutgoing(unsent(id));
  await useMessageStore.getState().openConversation(context, { localOnly: true, atEnd: true });
  const listUnsent = () =>
    rows().flatMap((row) => (row.sequence ? [] : [[row.clientMessageId, row.retryCount]]));
  expect(listUnsent()).toEqual([
    ['second', 0],
    ['first', 0],
  ]);
  await updatePendingOutgoingStatus('local-first', 'pending', null, 1);
  await vi.waitFor(() => expect(listUnsent()).toContainEqual(['first', 1]));
  expect(listUnsent()).toEqual([
    ['second', 0],
    ['first', 1],
  ]);
});
