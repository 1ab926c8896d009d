import { expect, test } from 'vitest';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { listLocalConversationIds, upsertLocalConversations } from './conversations';
import { loadFeedCache, saveFeedCache } from './feed-cache';
import { listMessagePlans, saveMessagePlan } from './message-plans';
import { getMessageById, upsertMessages, upsertMessageView } from './messages';
import { deleteRemovedChats, findChatsOutsideSpaces, SPACE_DATA_PREFIX } from './removed-spaces';
import { chat, message, signInNewUser } from './test-fixtures';

test('chats of a hidden space are removed from every list with their messages, and others stay', async () => {
  signInNewUser();
  await upsertLocalConversations([
    chat({ conversationId: 'global', spaceId: null }),
    chat({ conversationId: 'shown', spaceId: 'shown-space' }),
    chat({ conversationId: 'listed', spaceId: 'hidden-space' }),
    chat({ conversationId: 'archived', spaceId: 'hidden-space', archived: true }),
    chat({ conversationId: 'secret', spaceId: 'hidden-space', secret: true }),
  ]);
  await upsertMessages([
    message(1, { conversationId: 'shown' }),
    message(2, { conversationId: 'secret', senderId: 'boris', discussionConversationId: 'comments' }),
    message(3, { conversationId: 'comments' }),
  ]);
  for (const [messageId, conversationId] of [
    ['message-1', 'shown'],
    ['message-2', 'secret'],
  ] as const) {
    const renderText = `{"attachmentId":"${conversationId}-file"}`;
    await upsertMessageView({
      messageId,
      conversationId,
      renderText,
      decodeStatus: 'decoded',
      decodedAt: '',
    });
  }
  await saveFeedCache(`${SPACE_DATA_PREFIX}members:hidden-space`, '[]');

  const spaceIds = [LEGACY_SPACE_ID, 'shown-space'];
  const { conversationIds, attachmentIds } = await findChatsOutsideSpaces(spaceIds);
  expect(conversationIds.toSorted()).toEqual(['archived', 'comments', 'listed', 'secret']);
  expect(attachmentIds).toEqual(['secret-file']);
  await deleteRemovedChats(conversationIds, spaceIds);
  expect([...(await listLocalConversationIds())].toSorted()).toEqual(['global', 'shown']);
  expect(await loadFeedCache(`${SPACE_DATA_PREFIX}members:hidden-space`)).toBeNull();
  expect(await getMessageById('message-1')).not.toBeNull();
  expect(await getMessageById('message-2')).toBeNull();
  expect(await getMessageById('message-3')).toBeNull();
});

test('removing a chat discards its unfinished edits, but still deletes messages recalled while being sent', async () => {
  signInNewUser();
  for (const conversationId of ['removed', 'shown']) {
    const payload = { text: 'Новый текст' };
    await saveMessagePlan({
      planId: `edit-${conversationId}`,
      kind: 'message_files',
      conversationId,
      payload,
    });
  }
  await saveMessagePlan({ planId: 'recall', kind: 'message_recall', conversationId: 'removed', payload: {} });
  await deleteRemovedChats(['removed'], [LEGACY_SPACE_ID]);
  expect(await listMessagePlans('message_files')).toMatchObject([{ planId: 'edit-shown' }]);
  expect(await listMessagePlans('message_recall')).toHaveLength(1);
});
