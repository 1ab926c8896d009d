import { expect, test } from 'vitest';
import { encodeAttachmentMessage } from '@/model/contents/attachments';
import { encodeContactMessage } from '@/model/contents/contact';
import { encodeFeedReplyMessage } from '@/model/contents/feed-quote';
import { encodeGifLinkMessage } from '@/model/contents/gif-link';
import { encodeLocationMessage } from '@/model/contents/location';
import { encodePollMessage } from '@/model/contents/poll';
import { encodeStickerMessage } from '@/model/contents/sticker';
import { contentFields } from '@/model/message-content';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { settings } from '@/settings';
import { canEditUnsent, getMessagePermissions } from './message-permissions';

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
    'another user’s open poll, for an admin',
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
    'own message after a day',
    row({ createdAt: '2026-12-21T11:59:00Z' }),
    { type: 'direct' },
    { edit: false, delete: true },
  ],
  [
    'own message after a day in saved messages',
    row({ createdAt: '2026-12-01T00:00:00Z' }),
    { type: 'group', isSaved: true },
    { edit: true },
  ],
  [
    'another user’s message in a group',
    row({ isOwn: false }),
    { type: 'group', myRole: 'MEMBER' },
    { edit: false, delete: false, pin: false, addToFeed: false },
  ],
  ['own message in a group', row(), { type: 'group', myRole: 'MEMBER' }, { addToFeed: true }],
  ['own comment', row(), { type: 'group', isDiscussionThread: true }, { addToFeed: false }],
  [
    'a post for a reader',
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'MEMBER' },
    { delete: false },
  ],
  [
    'a post for an admin',
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'ADMIN' },
    { delete: true, edit: false },
  ],
  [
    'a call notice',
    row({ systemNoticeType: 'CALL' }),
    { type: 'direct' },
    { edit: false, delete: true, react: false },
  ],
])('%s', (_name, message, detail, permissions) => {
  expect(getMessagePermissions(message, chat(detail), NOW)).toMatchObject(permissions);
});

const question = { question: 'Кино?', description: null, multiple: false, showVoters: true };
const file = { name: 'лес.png', mime: 'image/png', kind: 'image' as const };
const sent = { ...file, attachmentId: 'a', keyB64: 'k', size: 1, plainSize: 1 };
const post = { conversationId: 'feed', messageId: 'post', authorId: 'anna', snippet: 'Лес' };
const image = { id: 'p', url: `https://${settings.gifHosts[0]}/p`, width: 200, height: 200 };

test.each<[string, string, boolean, object[]?]>([
  ['a text', 'Привет', true],
  ['files on the device', 'Лес', true, [file]],
  ['a poll', encodePollMessage({ ...question, options: [{ text: 'Да' }, { text: 'Нет' }] }), false],
  [
    'a poll with images',
    encodePollMessage({ ...question, options: [{ text: 'Да', hasImage: true }, { text: 'Нет' }] }),
    false,
    [file],
  ],
  ['a location', encodeLocationMessage({ latitude: 55.75, longitude: 37.61, address: null }), false],
  ['a contact card', encodeContactMessage({ name: 'Анна', phones: ['+79990000000'], emails: [] }), false],
  ['a sticker', encodeStickerMessage(image), false],
  ['a GIF', encodeGifLinkMessage({ ...image, title: '' }), false],
  ['forwarded files', encodeAttachmentMessage('', [sent]), false],
  ['a reply to a feed post', encodeFeedReplyMessage('Красиво', post), false],
])(
  'an unsent message can be recalled only if none of its content would be lost: %s',
  (_, text, isEditable, files = []) => {
    const unsent = row({ messageId: null, ...contentFields(text), pendingAttachments: files as never });
    expect(canEditUnsent(unsent)).toBe(isEditable);
  },
);
