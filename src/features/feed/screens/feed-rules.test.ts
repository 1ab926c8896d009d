import { expect, test } from 'vitest';
import type { FeedItem } from '@/model/types/feed';
import type { Contact } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { createFeedReadState, isUnseenPost, updateFeedReadState } from './feed-read-state';
import { createMutedRow } from './muted-rows';
import { createSearchRows, type SearchRow } from './search-rows';

const posts = (...sequences: number[]) => sequences.map((sequence) => ({ sequence: String(sequence) }));

test('posts added above are counted while the user reads further down', () => {
  const first = updateFeedReadState(createFeedReadState(), posts(10, 9), /* isAtTop */ false);
  expect(first.unseenCount).toBe(0);
  expect(isUnseenPost(first, posts(11)[0]!)).toBe(true);
  let state = updateFeedReadState(first, posts(11, 10, 9), /* isAtTop */ true);
  for (const [items, unseenCount] of [
    [posts(100, 11, 10), 1],
    [posts(101, 100, 11, 10), 2],
    [posts(101, 100, 12, 11, 10), 3], // another user's post arrived after a newer one
    [posts(100, 12, 11), 2], // the newest post was deleted
  ] as const) {
    state = updateFeedReadState(state, items, /* isAtTop */ false);
    expect(state.unseenCount).toBe(unseenCount);
  }
});

const chat = (conversationId: string, fields: object) =>
  ({ conversationId, spaceId: null, type: 'group', ...fields }) as LocalConversationRecord;
const person = (id: string, displayName: string, fields: object = {}) =>
  ({ id, displayName, ...fields }) as Contact;

const CHATS = [
  chat('title', { decryptedTitle: 'Анна и друзья', spaceId: 'work' }),
  chat('alias', { type: 'direct', participantId: 'anna', participantDisplayName: 'Кузнецова' }),
  chat('saved', { isSaved: true, title: 'x' }),
];
const entry = (messageId: string, text: string) => ({ messageId, text }) as FeedItem;
const SEARCH_INPUT = {
  spaceId: null,
  items: [
    entry('lake', 'Были тут: [b]#Озеро[/b]!'),
    entry('other', '#озеро2 без #12'),
    entry('none', 'озеро'),
  ],
  chats: CHATS,
  contacts: [person('anna', 'Кузнецова', { displayAlias: 'Анна' })],
  /** What the server has found: it is not filtered by the query again. */
  directory: {
    status: 'success' as const,
    results: [person('anna', 'Кузнецова'), person('other', 'Анна Б.')],
  },
};
const getRowKeys = (rows: SearchRow[]) => rows.flatMap(({ kind, key }) => (kind === 'header' ? [] : [key]));

test.each([
  ['анна', null, ['chat:alias', 'chat:title', 'contact:anna', 'user:other']],
  ['анна', 'work', ['chat:title', 'contact:anna', 'user:other']],
  ['избр', null, ['chat:saved', 'user:anna', 'user:other']],
  ['@nobody', null, ['handle', 'user:anna', 'user:other']],
  ['@no', null, ['user:anna', 'user:other']],
  [' @ ', null, []],
  ['#озеро', null, ['entry:lake', 'user:anna', 'user:other']],
])('"%s" in space %s finds %j', (query, spaceId, keys) => {
  expect(getRowKeys(createSearchRows({ ...SEARCH_INPUT, query, spaceId }))).toEqual(keys);
});

test.each([['loading'], ['error']] as const)(
  'search shows the state of the user directory instead of no results: %s',
  (status) => {
    const directory = { status, results: [] };
    expect(getRowKeys(createSearchRows({ ...SEARCH_INPUT, query: 'марина', directory }))).toEqual([status]);
  },
);

test('a muted source is named after its bot or its title, and has no name until it is loaded', () => {
  const source = { id: 'c', botUserId: null, isChannel: true, title: 'Новости', avatarRef: null };
  const feedData = {
    conversations: { c: source, b: { ...source, id: 'b', botUserId: 'bot', isChannel: false } } as never,
    users: { bot: person('bot', 'Погода') } as never,
    titles: { c: 'Новости города' },
  };
  expect(createMutedRow('c', feedData)).toMatchObject({
    name: 'Новости города',
    isChannel: true,
    isBot: false,
  });
  expect(createMutedRow('b', feedData)).toMatchObject({ name: 'Погода', isBot: true });
  expect(createMutedRow('x', feedData)).toMatchObject({ name: null, isLoaded: false });
});
