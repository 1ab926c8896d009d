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

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

test.each([
  [-HOUR_MS, 'только что'],
  [59_000, 'только что'],
  [MINUTE_MS, '1 минуту назад'],
  [11 * MINUTE_MS, '11 минут назад'],
  [21 * MINUTE_MS, '21 минуту назад'],
  [22 * HOUR_MS, '22 часа назад'],
  [6 * 24 * HOUR_MS, '6 дней назад'],
  [7 * 24 * HOUR_MS, '16 декабря'],
])('an entry %d ms old was posted %s', (age, text) => {
  const now = new Date(2026, 11, 23, 12).getTime();
  expect(formatEntryAge(new Date(now - age).toISOString(), now)).toBe(text);
});

const LINE_LENGTH = 30;

test.each([
  [
    'a text of one line has one image beside it',
    { lineCount: 1, imageCount: 1, tileCount: 1, linesBeside: 1 },
  ],
  ['a long text continues below its images', { lineCount: 20, imageCount: 2, tileCount: 2, linesBeside: 9 }],
  [
    'a text has only as many images beside it as its height allows',
    { lineCount: 15, imageCount: 10, tileCount: 4, linesBeside: 15 },
  ],
  [
    'even a very long text has at most eight images beside it',
    { lineCount: 100, imageCount: 10, tileCount: 8, linesBeside: 35 },
  ],
])('%s', (_title, { lineCount, imageCount, tileCount, linesBeside }) => {
  const lines = Array.from({ length: lineCount }, () => ({ length: LINE_LENGTH, height: 21 }));
  const splitOffset = linesBeside * LINE_LENGTH;
  expect(layOutSideImages(lines, imageCount)).toMatchObject({ tileCount, splitOffset });
});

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
])(
  'the header of %j shows %s, %s; before its chat and author are loaded, %s, %s',
  (fields, name, label, fallbackName, fallbackLabel) => {
    const item = {
      senderId: 'anna',
      conversationId: 'chat',
      feedSpaceIds: [],
      ...fields,
    } as unknown as FeedItem;
    expect(getCardByline(item, fullContext)).toMatchObject({ name, label });
    expect(getCardByline(item, emptyContext)).toMatchObject({ name: fallbackName, label: fallbackLabel });
  },
);

test.each([
  ['above the tap', { anchorY: 400, top: 334, gridHeight: 260 }],
  ['below the tap if the search does not fit above', { anchorY: 130, top: 140, gridHeight: 260 }],
  ['inside the window if the tap is at its bottom edge', { anchorY: 795, top: 728, gridHeight: 160 }],
])('reactions open %s', (_position, { anchorY, top, gridHeight }) => {
  const viewport = { width: 390, height: 800, insets: { top: 20, bottom: 8 } };
  expect(positionReactionPicker(anchorY, viewport)).toEqual({
    position: { left: 34, top, width: 322 },
    gridHeight,
  });
});
