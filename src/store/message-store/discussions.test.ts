import { expect, test, vi } from 'vitest';
import { emitServerEvent } from '@/session/server-events';
import { getMessageById, listUnsentReadMarks, upsertMessages } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '.';

test('comments marked as read while offline are also marked on the server after reconnecting', async () => {
  signInNewUser();
  const post = message(1, { discussionConversationId: 'comments', discussionUnreadCount: 2 });
  const comments = [2, 3].map((sequence) => message(sequence, { conversationId: 'comments' }));
  await upsertMessages([post, ...comments]);
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await useMessageStore.getState().markDiscussionRead('chat', post.messageId);
  expect(await getMessageById(post.messageId)).toMatchObject({ discussionUnreadCount: 0 });
  await vi.waitFor(async () =>
    expect(await listUnsentReadMarks()).toEqual([{ conversationId: 'comments', sequence: '3' }]),
  );
});

test('comments that another user has closed are no longer unread', async () => {
  signInNewUser();
  const post = message(1, { discussionConversationId: 'comments', discussionUnreadCount: 2 });
  await upsertMessages([post]);
  const { conversationId, messageId } = post;
  const closed = { conversationId, messageId, discussionConversationId: null, commentCount: 0 };
  emitServerEvent('message.discussion_changed', closed);
  const unread = async () => (await getMessageById(messageId))?.discussionUnreadCount;
  await expect.poll(unread).toBeNull();
});
