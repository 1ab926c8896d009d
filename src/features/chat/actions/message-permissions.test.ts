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

test.each<[string, object, MessageRow, Partial<ConversationDetail>]>([
  ['own message', { edit: true, delete: true, pin: true, react: true }, row(), { type: 'direct' }],
  [
    'another user’s open poll, for an admin',
    { stopPoll: true },
    row({ isOwn: false, poll, reactions: [] }),
    { type: 'group', myRole: 'ADMIN' },
  ],
  [
    'a closed poll',
    { stopPoll: false },
    row({ poll, reactions: [{ userId: 'u', emoji: '🛑', attachmentId: 'poll:closed' }] }),
    { type: 'direct' },
  ],
  [
    'own message after a day',
    { edit: false, delete: true },
    row({ createdAt: '2026-12-21T11:59:00Z' }),
    { type: 'direct' },
  ],
  [
    'own message after a day in saved messages',
    { edit: true },
    row({ createdAt: '2026-12-01T00:00:00Z' }),
    { type: 'group', isSaved: true },
  ],
  [
    'another user’s message in a group',
    { edit: false, delete: false, pin: false, addToFeed: false },
    row({ isOwn: false }),
    { type: 'group', myRole: 'MEMBER' },
  ],
  ['own message in a group', { addToFeed: true }, row(), { type: 'group', myRole: 'MEMBER' }],
  ['own comment', { addToFeed: false }, row(), { type: 'group', isDiscussionThread: true }],
  [
    'a post, for a reader',
    { delete: false },
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'MEMBER' },
  ],
  [
    'a post, for an admin',
    { delete: true, edit: false },
    row({ isOwn: false }),
    { type: 'group', isChannel: true, myRole: 'ADMIN' },
  ],
  [
    'a call notice',
    { edit: false, delete: true, react: false },
    row({ systemNoticeType: 'CALL' }),
    { type: 'direct' },
  ],
])('permissions for %s: %j', (_name, permissions, message, detail) => {
  expect(getMessagePermissions(message, chat(detail), NOW)).toMatchObject(permissions);
});

const question = { question: 'Кино?', description: null, multiple: false, showVoters: true };
const file = { name: 'лес.png', mime: 'image/png', kind: 'image' as const };
const sent = { ...file, attachmentId: 'a', keyB64: 'k', size: 1, plainSize: 1 };
const post = { conversationId: 'feed', messageId: 'post', authorId: 'anna', snippet: 'Лес' };
const image = { id: 'p', url: `https://${settings.gifHosts[0]}/p`, width: 200, height: 200 };

test.each<[string, boolean, string, object[]?]>([
  ['text', true, 'Привет'],
  ['files on the device', true, 'Лес', [file]],
  ['a poll', false, encodePollMessage({ ...question, options: [{ text: 'Да' }, { text: 'Нет' }] })],
  [
    'a poll with images',
    false,
    encodePollMessage({ ...question, options: [{ text: 'Да', hasImage: true }, { text: 'Нет' }] }),
    [file],
  ],
  ['a location', false, encodeLocationMessage({ latitude: 55.75, longitude: 37.61, address: null })],
  ['a contact card', false, encodeContactMessage({ name: 'Анна', phones: ['+79990000000'], emails: [] })],
  ['a sticker', false, encodeStickerMessage(image)],
  ['a GIF', false, encodeGifLinkMessage({ ...image, title: '' })],
  ['forwarded files', false, encodeAttachmentMessage('', [sent])],
  ['a reply to a feed post', false, encodeFeedReplyMessage('Красиво', post)],
])('an unsent message with %s can return to the composer: %s', (_, isEditable, text, files = []) => {
  const unsent = row({ messageId: null, ...contentFields(text), pendingAttachments: files as never });
  expect(canEditUnsent(unsent)).toBe(isEditable);
});
