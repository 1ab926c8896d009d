import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { messageRights } from './message-rights';

const NOW = Date.parse('2026-12-22T12:00:00Z');
const row = (change: Partial<MessageRow> = {}) =>
  ({
    messageId: 'm',
    isOwn: true,
    isDeleted: false,
    systemNoticeType: null,
    discussionConversationId: null,
    createdAt: '2026-12-22T11:00:00Z',
    ...change,
  }) as MessageRow;
const poll = { question: 'Когда?', description: null, options: [], multiple: false, showVoters: true };
const chat = (change: Partial<ConversationDetail>) => change as ConversationDetail;

test.each<[string, MessageRow, Partial<ConversationDetail>, object]>([
  ['own message', row(), { type: 'direct' }, { edit: true, delete: true, pin: true, react: true }],
  [
    'an open poll of somebody else, for an admin',
    row({ isOwn: false, poll, reactions: [] }),
    { type: 'group', myRole: 'ADMIN' },
    { stopPoll: true },
  ],
  [
    'a closed poll',
    row({ poll, reactions: [{ userId: 'u', emoji: '🛑', attachmentId: 'poll:closed' }] }),
    { type: 'direct' },
    { stopPoll: false },
  ],
  [
    'after a day',
    row({ createdAt: '2026-12-21T11:59:00Z' }),
    { type: 'direct' },
    { edit: false, delete: true },
  ],
  [
    'after a day in saved messages',
    row({ createdAt: '2026-12-01T00:00:00Z' }),
    { type: 'group', isSaved: true },
    { edit: true },
  ],
  [
    'of somebody else in a group',
    row({ isOwn: false }),
    { type: 'group', myRole: 'MEMBER' },
    { edit: false, delete: false, pin: false, reply: true, putIntoFeed: false },
  ],
  ['own message in a group', row(), { type: 'group', myRole: 'MEMBER' }, { putIntoFeed: true }],
  ['own comment', row(), { type: 'group', isDiscussionThread: true }, { putIntoFeed: false }],
  [
    'a post for a reader',
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'MEMBER' },
    { reply: false, delete: false },
  ],
  [
    'a post for an admin',
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'ADMIN' },
    { reply: true, delete: true, edit: false },
  ],
  [
    'a notice where nobody answers',
    row({ systemNoticeType: 'KEYS_UPDATED' }),
    { type: 'system' },
    { reply: false },
  ],
  [
    'a call notice',
    row({ systemNoticeType: 'CALL' }),
    { type: 'direct' },
    { reply: false, edit: false, delete: true, react: false },
  ],
])('%s', (_name, message, detail, rights) => {
  expect(messageRights(message, chat(detail), NOW)).toMatchObject(rights);
});
