import { beforeEach, expect, test } from 'vitest';
import { setOwnUserId } from '@/core/current-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { getLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { advanceOwnReadMarks, upsertMessages } from '@/storage/messages';
import { enqueuePendingOperation, listPendingOperations } from '@/storage/pending-operations';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import type { LocalConversationRecord } from '@/storage/types';
import type { InboxDeltaEntry } from './inbox-delta';
import {
  applyInboxDelta,
  applyPushCounts,
  applyPushPreviews,
  commitInboxBaseline,
  getLocalInboxState,
  listConversationsBehind,
} from './inbox-state';

beforeEach(() => {
  signInNewUser();
});

const entry = (fields: Partial<InboxDeltaEntry> = {}): InboxDeltaEntry => ({
  conversationId: 'chat',
  archived: false,
  secret: false,
  muted: false,
  mutedUntil: null,
  pinned: false,
  spaceId: null,
  unreadCount: 0,
  lastMessageAt: null,
  lastMessageSequence: null,
  ...fields,
});
const applyPage = (revision: string, ...conversations: InboxDeltaEntry[]) =>
  applyInboxDelta({ revision, hasMore: false, conversations });

test('nothing is applied before the first full list', async () => {
  await upsertLocalConversation(chat());
  expect(await applyPage('5', entry({ unreadCount: 3 }))).toMatchObject({ applied: false, changed: 0 });
  const counts = [{ conversationId: 'chat', unreadCount: 3, inboxRevision: '1' }];
  expect(await applyPushCounts(counts)).toEqual({ changed: 0, revision: null });
  expect((await getLocalInboxState()).revision).toBeNull();
  expect((await getLocalConversation('chat'))?.unreadCount).toBe(0);
});

test('revisions compare as numbers and never go back; a missing chat requires a full list', async () => {
  await commitInboxBaseline('9');
  expect((await applyPage('10', entry())).unknownConversationIds).toEqual(['chat']);
  expect(await getLocalInboxState()).toMatchObject({ revision: '10', needsFullSync: true });
  expect((await applyPage('9')).applied).toBe(false);
  expect((await applyPage('10')).applied).toBe(true);
  expect((await getLocalInboxState()).needsFullSync).toBe(true);
  await commitInboxBaseline('9');
  expect(await getLocalInboxState()).toMatchObject({ revision: '10', needsFullSync: false });
});

test.each([
  ['is outdated if the delta has a newer version', 3, 4, ['chat']],
  ['is outdated if the device has no version yet', null, 1, ['chat']],
  ['is up to date if the versions are equal', 3, 3, []],
  ['is up to date if the delta has no version', 3, undefined, []],
])('a group %s', async (_, metadataVersion, received, outdatedConversationIds) => {
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat({ metadataVersion }));
  const result = await applyPage('2', entry({ metadataVersion: received }));
  expect(result).toMatchObject({ unknownConversationIds: [], outdatedConversationIds });
});

test('messages the user has read do not become unread again before the server receives the read mark', async () => {
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat({}));
  await advanceOwnReadMarks([{ conversationId: 'chat', sequence: '10' }], { isSent: false });
  setOwnUserId('me');
  const getUnreadAfterDelta = async (revision: string, lastMessageSequence: string, ...senders: string[]) => {
    const messages = senders.map((senderId, index) => ({ senderId, sequence: String(10 + index) }));
    const received = { unreadCount: 2, lastMessageSequence, messages: messages as MessageEnvelope[] };
    await applyPage(revision, entry(received));
    return (await getLocalConversation('chat'))?.unreadCount;
  };
  expect(await getUnreadAfterDelta('2', '10')).toBe(0);
  expect(await getUnreadAfterDelta('3', '11')).toBe(2);
  // Message 11 is the user's own reply, then Anna's.
  expect(await getUnreadAfterDelta('4', '11', 'anna', 'me')).toBe(0);
  expect(await getUnreadAfterDelta('5', '11', 'me', 'anna')).toBe(1);
});

test('a pushed count is ignored until the server has received the read mark', async () => {
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat({ unreadCount: 1 }));
  const getUnreadAndRevision = async ({ isSent }: { isSent: boolean }) => {
    await advanceOwnReadMarks([{ conversationId: 'chat', sequence: '10' }], { isSent });
    const { revision } = await applyPushCounts([
      { conversationId: 'chat', unreadCount: 4, inboxRevision: '2' },
    ]);
    return [(await getLocalConversation('chat'))?.unreadCount, revision];
  };
  expect(await getUnreadAndRevision({ isSent: false })).toEqual([1, '1']);
  expect(await getUnreadAndRevision({ isSent: true })).toEqual([4, '2']);
});

type Fields = Partial<LocalConversationRecord>;
test.each<[string, Fields, Partial<InboxDeltaEntry>, Fields | null]>([
  [
    'a read chat has no unread reaction',
    { unreadCount: 2 },
    { unreadCount: 0 },
    { hasUnreadReaction: false },
  ],
  [
    'an auto-delete timer stays if the delta has none',
    { autoDeleteSeconds: 60 },
    {},
    { autoDeleteSeconds: 60 },
  ],
  [
    'null turns off the auto-delete timer',
    { autoDeleteSeconds: 60 },
    { autoDeleteSeconds: null },
    { autoDeleteSeconds: null },
  ],
  [
    'quiet hours stay if the delta has none',
    { dndDays: 31, dndFromMinutes: 1320 },
    {},
    { dndDays: 31, dndFromMinutes: 1320 },
  ],
  ['null removes the quiet hours', { dndDays: 31 }, { dndDays: null }, { dndDays: null }],
  [
    'a changed role and a newer version of the group are stored',
    { myRole: 'ADMIN', groupStateVersion: 3 },
    { myRole: 'MEMBER', groupStateVersion: 4 },
    { myRole: 'MEMBER', groupStateVersion: 4 },
  ],
  [
    'a role stays if the delta has none',
    { myRole: 'ADMIN', groupStateVersion: 3 },
    {},
    { myRole: 'ADMIN', groupStateVersion: 3 },
  ],
  [
    'an older last message is ignored',
    { lastMessageSequence: '10' },
    { lastMessageSequence: '9', lastMessageAt: 'earlier' },
    { lastMessageSequence: '10', lastMessageAt: null },
  ],
  ['a hidden chat is deleted from the device', {}, { hidden: true }, null],
  ['a hidden chat stays if it is archived', {}, { hidden: true, archived: true }, { archived: true }],
  ['a removed chat is deleted from the device', {}, { removed: true }, null],
])('when a delta is applied, %s', async (_, before, change, after) => {
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat(before));
  expect(await applyPage('2', entry(change))).toMatchObject({ applied: true, changed: 1 });
  const stored = await getLocalConversation('chat');
  if (after) expect(stored).toMatchObject(after);
  else expect(stored).toBeNull();
});

test.each([
  ['stays hidden without a newer one', '5', []],
  ['reappears with message 6', '6', ['chat']],
])('a chat hidden offline after message 5 %s', async (_, lastSequence, reappearing) => {
  await commitInboxBaseline('1');
  const prefs = { kind: 'conversation_prefs', conversationId: 'chat', targetId: null } as const;
  const payload = { hidden: true, hiddenAfter: '5', muted: true };
  await enqueuePendingOperation({ ...prefs, operationId: '1', dedupeKey: '1', payload });
  const result = await applyPage('2', entry({ lastMessageSequence: lastSequence }));
  expect(result.unknownConversationIds).toEqual(reappearing);
  const unhidden = { hidden: false, muted: true };
  expect((await listPendingOperations())[0]!.payload).toEqual(reappearing.length > 0 ? unhidden : payload);
});

test('pushed counts advance the revision up to the first gap', async () => {
  await commitInboxBaseline('4');
  for (const id of ['a', 'b', 'c']) await upsertLocalConversation(chat({ conversationId: id }));
  const count = (conversationId: string, inboxRevision: string) => ({
    conversationId,
    inboxRevision,
    unreadCount: 7,
  });
  const counts = [count('c', '8'), count('a', '5'), count('b', '6'), count('a', 'x')];
  expect(await applyPushCounts(counts)).toEqual({ changed: 3, revision: '6' });
  expect((await getLocalConversation('c'))?.unreadCount).toBe(7);
  expect(await applyPushCounts([count('unknown', '7'), count('a', '8')])).toEqual({
    changed: 1,
    revision: '6',
  });
});

test.each([
  ['replaces that of a message up to 5 seconds newer', '10:00:03', 'Новое', 1],
  ['does not replace that of a later message', '10:00:06', 'Новое', 0],
  ['is ignored without a text', '10:00:00', '', 0],
])('the preview from a push %s', async (_, time, text, changed) => {
  const lastMessageAt = `2026-03-01T${time}.000Z`;
  await upsertLocalConversation(chat({ lastMessageAt }));
  const preview = { conversationId: 'chat', text, sentAt: '2026-03-01T10:00:00.000Z' };
  expect(await applyPushPreviews([preview, { ...preview, sentAt: 'soon' }])).toBe(changed);
  expect((await getLocalConversation('chat'))?.lastMessageAt).toBe(lastMessageAt);
});

test('only chats whose newest message is missing on the device are behind', async () => {
  await upsertMessages([message(5)]);
  const entries = [
    entry({ lastMessageSequence: '5' }),
    entry({ conversationId: 'behind', lastMessageSequence: '5' }),
    entry({ conversationId: 'empty' }),
  ];
  expect(await listConversationsBehind(entries)).toEqual(new Set(['behind']));
});
