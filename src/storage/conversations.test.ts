import { beforeEach, expect, test } from 'vitest';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { conversationDetailFromRecord } from './conversation-detail';
import {
  advancePreviews,
  changeLocalConversation,
  deleteLocalConversation,
  deleteLocalConversationsNotIn,
  getArchivedDirectConversation,
  getLocalConversation,
  getLocalConversationDetail,
  getLocalConversations,
  listFirstLocalConversations,
  listLocalConversations,
  listLocalSecretConversations,
  mergeIntoConversationList,
  setLocalConversationPins,
  setLocalConversationTopics,
  setLocalSecretConversations,
  upsertLocalConversation,
  upsertLocalConversationMembers,
  upsertLocalConversations,
} from './conversations';
import { chat, signInNewUser } from './test-fixtures';
import type { LocalConversationRecord } from './types';
import { saveActiveSpaceId } from './ui-state';

beforeEach(() => {
  signInNewUser();
});

const getDay = (day: number) => `2026-03-0${day}T00:00:00.000Z`;
const PREVIEW_UPDATE = {
  conversationId: 'chat-2',
  sequence: '2',
  senderId: 'anna',
  previewText: 'Привет',
  previewStatus: 'decoded',
};

const readChat = async () => {
  const record = await getLocalConversation('chat');
  if (!record) throw new Error('chat not found');
  return record;
};

const PREVIEW = {
  lastMessageAt: '2026-03-01T09:00:00.000Z',
  lastMessageSequence: '9',
  lastMessageSenderId: 'anna',
  lastPreviewText: 'Девять',
  lastPreviewStatus: 'decoded',
};
const OTHER = { lastMessageSenderId: 'boris', lastPreviewText: 'Другое', lastPreviewStatus: 'pending' };
type Fields = Partial<LocalConversationRecord>;

test.each<[string, Fields, Fields, Fields]>([
  ['a missing last message does not remove the known one', PREVIEW, {}, PREVIEW],
  [
    'an older message changes only the time',
    PREVIEW,
    { ...OTHER, lastMessageSequence: '8', lastMessageAt: '2026-03-01T08:00:00.000Z' },
    { ...PREVIEW, lastMessageAt: '2026-03-01T08:00:00.000Z' },
  ],
  [
    'the same message replaces its text',
    PREVIEW,
    { ...OTHER, lastMessageSequence: '9' },
    { ...PREVIEW, ...OTHER },
  ],
  [
    'message 10 replaces message 9, although "10" sorts before "9"',
    PREVIEW,
    { ...OTHER, lastMessageSequence: '10' },
    { ...PREVIEW, ...OTHER, lastMessageSequence: '10' },
  ],
  [
    'a missing space does not remove the known one',
    { spaceId: 'space' },
    { spaceId: null },
    { spaceId: 'space' },
  ],
  [
    'a title that could not be decrypted does not replace the older one or its version',
    { decryptedTitle: 'Команда', decryptedTitleVersion: 3 },
    { decryptedTitle: null, decryptedTitleVersion: 4, metadataVersion: 4 },
    { decryptedTitle: 'Команда', decryptedTitleVersion: 3, metadataVersion: 4 },
  ],
  [
    'the first creator and creation time are kept',
    { createdBy: 'anna', createdAt: 'first' },
    { createdBy: '', createdAt: 'second', updatedAt: 'third' },
    { createdBy: 'anna', createdAt: 'first', updatedAt: 'third' },
  ],
  ['the server removes a mute', { muted: true, mutedUntil: 'later' }, {}, { muted: false, mutedUntil: null }],
])('when a known chat is stored again, %s', async (_, before, incoming, after) => {
  await upsertLocalConversation(chat(before));
  await upsertLocalConversation(chat(incoming));
  expect(await readChat()).toMatchObject(after);
});

test('a sync keeps what only this device knows', async () => {
  await upsertLocalConversation(chat({ type: 'group' }));
  await changeLocalConversation('chat', { hasUnreadMention: true });
  await setLocalConversationTopics('chat', true, 'list');
  await setLocalConversationPins('chat', [
    { messageId: 'm', pinnedAt: '', pinnedBy: 'anna', previewText: 'Важно' },
  ]);
  await setLocalSecretConversations(['chat']);
  const previousRecord = await readChat();
  await upsertLocalConversation(chat({ type: 'group' }));
  expect(await readChat()).toEqual(previousRecord);
  expect(previousRecord).toMatchObject({ hasUnreadMention: true, topicsMode: 'list', secret: true });
});

test('a chat in the hidden folder never appears in the main list, even when it is new', async () => {
  await upsertLocalConversation(chat({ secret: true }));
  expect(await listLocalConversations()).toEqual([]);
  expect(await listLocalSecretConversations()).toHaveLength(1);
  await setLocalSecretConversations([]);
  expect(await listLocalConversations()).toHaveLength(1);
});

test('the chat list of the server marks an unseen reaction only in chats that are new to the device', async () => {
  for (const hasUnreadReaction of [true, false]) await upsertLocalConversation(chat({ hasUnreadReaction }));
  expect(await getLocalConversation('chat')).toMatchObject({ hasUnreadReaction: true });
});

test('the last message only moves forward', async () => {
  const advancePreview = (sequence: string, previewText: string) =>
    advancePreviews([
      {
        conversationId: 'chat',
        sequence,
        createdAt: sequence,
        senderId: 'anna',
        previewText,
        previewStatus: 'decoded',
      },
    ]);
  await upsertLocalConversation(chat());
  await advancePreview('10', 'десять');
  await advancePreview('9', 'девять');
  expect(await readChat()).toMatchObject({ lastMessageSequence: '10', lastPreviewText: 'десять' });
  await advancePreview('10', 'десять, исправлено');
  expect((await readChat()).lastPreviewText).toBe('десять, исправлено');
});

test.each<[Fields, object]>([
  [{ spaceId: null }, { spaceId: LEGACY_SPACE_ID, participant: null }],
  [{ pinnedMessagesJson: 'not json' }, { pinnedMessages: [] }],
  [{ pinnedMessagesJson: '{"messageId":"m"}' }, { pinnedMessages: [] }],
  [{ topicsMode: '' }, { topicsEnabled: false, topicsLayout: 'tabs' }],
  [{ discussionsEnabled: 0 }, { discussionsEnabled: false }],
  [{ participantId: 'anna' }, { participant: { id: 'anna', email: '', isOnline: false } }],
])('%o shows as %o', (fields, shown) => {
  expect(conversationDetailFromRecord(chat(fields), [])).toMatchObject(shown);
});

test('topics and discussions stay undefined until the server reports them', () => {
  const detail = conversationDetailFromRecord(chat(), []);
  expect(detail.discussionsEnabled).toBeUndefined();
  expect(detail).not.toHaveProperty('topicsEnabled');
});

test('members are replaced completely or not at all', async () => {
  const member = (userId: string) => ({
    userId,
    role: 'MEMBER' as const,
    joinedAt: '',
    user: {
      id: userId,
      displayName: userId,
      username: null,
      email: '',
      avatar: null,
      isOnline: false,
      lastSeenAt: null,
    },
  });
  const names = async () => (await getLocalConversationDetail('chat'))?.members?.map(({ userId }) => userId);
  await upsertLocalConversation(chat({ type: 'group' }));
  await upsertLocalConversationMembers('chat', [member('boris'), member('anna')]);
  await expect(upsertLocalConversationMembers('chat', [member('vera'), member('vera')])).rejects.toThrow();
  expect(await names()).toEqual(['boris', 'anna']);
  await upsertLocalConversationMembers('chat', [member('vera')]);
  expect(await names()).toEqual(['vera']);
});

test('a direct chat is found in the archive, unless it is hidden', async () => {
  const findArchivedId = async () => (await getArchivedDirectConversation('anna'))?.conversationId;
  await upsertLocalConversations([
    chat({ conversationId: 'with-boris', participantId: 'boris', archived: true }),
    chat({ participantId: 'anna' }),
  ]);
  expect(await findArchivedId()).toBeUndefined();
  await changeLocalConversation('chat', { archived: true });
  expect(await findArchivedId()).toBe('chat');
  await changeLocalConversation('chat', { secret: true });
  expect(await findArchivedId()).toBeUndefined();
});

test('all chats except the listed ones are deleted, even if the list is very long or empty', async () => {
  await upsertLocalConversation(chat());
  const many = Array.from({ length: 40_000 }, (_, index) => `other-${index}`);
  await deleteLocalConversationsNotIn([...many, 'chat']);
  expect(await listLocalConversations()).toHaveLength(1);
  await deleteLocalConversationsNotIn([]);
  expect(await listLocalConversations()).toEqual([]);
});

test.each<[string, () => Promise<void>]>([
  ['a new message', () => advancePreviews([{ ...PREVIEW_UPDATE, createdAt: '2026-03-05T00:00:00.000Z' }])],
  [
    'an older last message',
    () => advancePreviews([{ ...PREVIEW_UPDATE, createdAt: '2026-03-02T12:00:00.000Z' }]),
  ],
  ['a message with the same time', () => advancePreviews([{ ...PREVIEW_UPDATE, createdAt: getDay(4) }])],
  ['a pin', () => changeLocalConversation('chat-2', { pinned: true })],
  ['moving to the archive', () => changeLocalConversation('chat-2', { archived: true })],
  ['moving out of the archive', () => changeLocalConversation('chat-5', { archived: false })],
  ['moving to the hidden folder', () => changeLocalConversation('chat-2', { secret: true })],
  ['a deletion', () => deleteLocalConversation('chat-2')],
  ['a chat that is new to this device', () => upsertLocalConversation(chat({ conversationId: 'chat-9' }))],
])('reading only the changed chats gives the same list as reading all of them: %s', async (_, change) => {
  for (const day of [1, 2, 3, 4, 5]) {
    const conversationId = `chat-${day}`;
    await upsertLocalConversation(
      chat({ conversationId, lastMessageAt: getDay(day), pinned: day === 1, archived: day === 5 }),
    );
  }
  const previousList = await listLocalConversations();
  await change();
  const ids = ['chat-2', 'chat-5', 'chat-9'];
  const merged = mergeIntoConversationList(previousList, ids, await getLocalConversations(ids));
  expect(merged).toEqual(await listLocalConversations());
});

test('the chats that are read first are the top of the list in the last open space', async () => {
  const chats = Array.from({ length: 100 }, (_, number) =>
    chat({
      conversationId: `chat-${number}`,
      spaceId: number % 10 === 0 ? 'small' : null,
      lastMessageAt: new Date(number * 7919 * 60_000).toISOString(),
      pinned: number === 3,
      archived: number % 7 === 0,
    }),
  );
  await upsertLocalConversations(chats);
  const all = await listLocalConversations();
  expect(await listFirstLocalConversations()).toEqual(all.filter(({ spaceId }) => !spaceId).slice(0, 30));
  await saveActiveSpaceId('small');
  expect(await listFirstLocalConversations()).toEqual(all.filter(({ spaceId }) => spaceId));
});
