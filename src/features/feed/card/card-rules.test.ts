import { expect, test } from 'vitest';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { MessageReaction } from '@/model/types/messages';
import type { UserSummary } from '@/model/types/people';
import type { Space } from '@/model/types/spaces';
import { getCardByline } from './card-byline';
import { formatEntryAge } from './entry-age';
import { layOutSideImages } from './lay-out-side-images';
import { groupReactions } from './reaction-groups';
import { positionReactionPicker } from './reaction-picker-position';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

test.each([
  [-HOUR, 'только что'],
  [59_000, 'только что'],
  [MINUTE, '1 минуту назад'],
  [11 * MINUTE, '11 минут назад'],
  [21 * MINUTE, '21 минуту назад'],
  [22 * HOUR, '22 часа назад'],
  [6 * 24 * HOUR, '6 дней назад'],
  [7 * 24 * HOUR, '16 декабря'],
])('an entry %d ms old was posted %s', (age, text) => {
  const now = new Date(2026, 11, 23, 12).getTime();
  expect(formatEntryAge(new Date(now - age).toISOString(), now)).toBe(text);
});

const lines = (count: number) => Array.from({ length: count }, () => ({ length: 30, height: 21 }));

test.each([
  ['one line', 1, 1, 1, 30],
  ['few images, with the text continuing below them', 20, 2, 2, 9 * 30],
  ['as many images as the text is high', 15, 10, 4, 15 * 30],
  ['at most eight', 100, 10, 8, 35 * 30],
])(
  'a text has only as many images beside it as fit: %s',
  (_name, count, imageCount, tileCount, splitOffset) => {
    expect(layOutSideImages(lines(count), imageCount)).toMatchObject({ tileCount, splitOffset });
  },
);

test('only reactions to the entry itself are grouped, most frequent first, then by arrival', () => {
  const reactionData = [
    ['a', '🔥'],
    ['me', '👍'],
    ['b', '🎉'],
    ['c', '🎉'],
    ['d', '✅', 'poll:0'],
    ['e', '👍', 'image'],
  ];
  const reactions = reactionData.map(
    ([userId, emoji, attachmentId = null]) => ({ userId, emoji, attachmentId }) as MessageReaction,
  );
  expect(groupReactions({ reactions }, 'me')).toEqual([
    { emoji: '🎉', count: 2, isOwn: false },
    { emoji: '🔥', count: 1, isOwn: false },
    { emoji: '👍', count: 1, isOwn: true },
  ]);
});

const fullContext = {
  source: { spaceId: 'school', avatarRef: 'avatar' } as FeedSource,
  author: { id: 'anna', displayName: 'Анна' } as UserSummary,
  title: 'Походы',
  space: { id: 'school' } as Space,
  spaceNames: { school: 'Школа' },
};
const emptyContext = { source: undefined, author: undefined, title: null, space: undefined, spaceNames: {} };

test.each<[Partial<FeedItem>, string, string, string, string]>([
  [{ kind: 'contacts' }, 'Анна', 'Для контактов', 'Участник', 'Для контактов'],
  [{ kind: 'contacts', feedSpaceIds: ['school'] }, 'Анна', 'Для «Школа»', 'Участник', 'Для «Пространство»'],
  [
    { kind: 'contacts', feedSpaceIds: ['school'], feedToContacts: true },
    'Анна',
    'Для контактов и пространств',
    'Участник',
    'Для контактов и пространств',
  ],
  [{ kind: 'group' }, 'Анна', 'Походы', 'Участник', 'Группа'],
  [{ kind: 'channel' }, 'Походы', 'Канал', 'Канал', 'Канал'],
  [{ kind: 'bot' }, 'Анна', 'Бот', 'Участник', 'Бот'],
  [{ kind: 'system' }, 'Уведомления · Школа', 'Уведомление', 'Уведомления', 'Уведомление'],
])('the header of %j shows %s, %s', (fields, name, label, fallbackName, fallbackLabel) => {
  const item = {
    senderId: 'anna',
    conversationId: 'chat',
    feedSpaceIds: [],
    ...fields,
  } as unknown as FeedItem;
  expect(getCardByline(item, fullContext)).toMatchObject({ name, label });
  expect(getCardByline(item, emptyContext)).toMatchObject({ name: fallbackName, label: fallbackLabel });
});

test.each([
  ['above the tap', 400, 334, 260],
  ['below the tap if the search does not fit above', 130, 140, 260],
  ['at the bottom edge of the window', 795, 728, 160],
])('reactions open %s', (_name, anchorY, top, gridHeight) => {
  const viewport = { width: 390, height: 800, insets: { top: 20, bottom: 8 } };
  expect(positionReactionPicker(anchorY, viewport)).toEqual({
    position: { left: 34, top, width: 322 },
    gridHeight,
  });
});
