import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { type AttentionInputs, ChatAttention, mentionsUser } from './attention';

const row = (sequence: number, change: Partial<MessageRow> = {}) =>
  ({
    messageId: `m${sequence}`,
    sequence: String(sequence),
    isOwn: false,
    reactions: [],
    ...change,
  }) as MessageRow;
const own = (sequence: number, ...emojis: string[]) =>
  row(sequence, { isOwn: true, reactions: emojis.map((emoji) => ({ userId: 'igor', emoji })) });
const inputs = (change: Partial<AttentionInputs> = {}): AttentionInputs => ({
  isMention: (message) => message.renderText === '@me',
  ownId: 'me',
  readTo: 99n,
  unseenReactions: new Set(),
  ...change,
});
const ids = (rows: MessageRow[]) => rows.map(({ messageId }) => messageId);
const me = { renderText: '@me' };

test('a mention counts when it is unread or newer than everything seen before', () => {
  const attention = new ChatAttention();
  const rows = [row(3, me), row(2, me), row(1)];
  expect(ids(attention.find(rows, inputs({ readTo: 2n })).mentions)).toEqual(['m3']);
  const later = [row(4, me), ...rows];
  expect(ids(attention.find(later, inputs({ readTo: 3n })).mentions)).toEqual(['m4', 'm3']);
  expect(attention.markSeen([later[0]!], inputs()).changed).toBe(true);
  expect(ids(attention.find(later, inputs({ readTo: 3n })).mentions)).toEqual(['m3']);
});

test('a mention that was already read does not count as new when scrolling down to it from older messages', () => {
  const attention = new ChatAttention();
  attention.find([row(1)], inputs({ readTo: 3n }));
  const rows = [row(4, me), row(3, me), row(2), row(1)];
  expect(ids(attention.find(rows, inputs({ readTo: 4n })).mentions)).toEqual(['m4']);
});

test('reactions count if they are new, until their message has been in view', () => {
  const attention = new ChatAttention();
  expect(attention.find([own(1, '❤️')], inputs()).reactions).toEqual([]);
  expect(ids(attention.find([own(1, '❤️', '👍')], inputs()).reactions)).toEqual(['m1']);
  expect(attention.markSeen([own(1, '❤️', '👍')], inputs()).reacted).toEqual(['m1']);
  expect(attention.find([own(1, '❤️', '👍')], inputs()).reactions).toEqual([]);
  expect(attention.find([own(1)], inputs()).reactions).toEqual([]);
});

test('the server reports reactions added while the chat was closed', () => {
  const attention = new ChatAttention();
  const unseen = inputs({ unseenReactions: new Set(['m1']) });
  attention.find([own(1, '❤️')], inputs());
  attention.forgetReactions('m1');
  expect(ids(attention.find([own(1, '❤️')], unseen).reactions)).toEqual(['m1']);
  expect(attention.markSeen([own(1, '❤️')], unseen).reacted).toEqual(['m1']);
});

test('further comments on a post count again', () => {
  const attention = new ChatAttention();
  const post = (discussionUnreadCount: number) => row(1, { isOwn: true, discussionUnreadCount });
  expect(ids(attention.find([post(2)], inputs()).comments)).toEqual(['m1']);
  attention.markCommentsSeen(post(2));
  expect(attention.find([post(2)], inputs()).comments).toEqual([]);
  expect(ids(attention.find([post(3)], inputs()).comments)).toEqual(['m1']);
});

test.each([
  ['Спроси @Marina_V.', true],
  ['marina_v@example.com', false],
  ['@marina_vetrova', false],
])('"%s" mentions @marina_v: %s', (text, expected) => {
  expect(mentionsUser(text, { marina_v: 'me' }, 'me')).toBe(expected);
});
