import { expect, test } from 'vitest';
import type { OpenGroup } from '@/features/groups/joining/open-groups';
import { normalizeSearchQuery } from '@/model/search-query';
import type { Contact, UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID, type SpaceMember } from '@/model/types/spaces';
import { settings } from '@/settings';
import type { LocalConversationRecord } from '@/storage/types';
import {
  buildBotEntries,
  buildChannelEntries,
  buildChatEntries,
  buildSearchEntries,
  buildSuggestionEntries,
  type SearchEntry,
} from './search-entries';

const user = (id: string, fields: Partial<Contact> = {}) => ({ id, displayName: id, ...fields }) as Contact;
const direct = (id: string, participantId: string, fields: Partial<LocalConversationRecord> = {}) =>
  ({
    conversationId: id,
    type: 'direct',
    participantId,
    participantDisplayName: participantId,
    spaceId: null,
    lastMessageAt: null,
    ...fields,
  }) as LocalConversationRecord;
const EMPTY_SEARCH = {
  activeSpaceId: LEGACY_SPACE_ID,
  conversations: [],
  contacts: [],
  members: [] as SpaceMember[],
  ownId: 'me',
  expanded: new Set<never>(),
  descriptionById: {},
  directory: { status: 'success' as const, results: [] as UserSummary[] },
  openGroups: [] as OpenGroup[],
  openGroupsStatus: 'success' as const,
  suggestedStatus: 'success' as const,
  matches: [],
};
const summarize = (entries: SearchEntry[]) =>
  entries.map((entry) => (entry.kind === 'header' ? `# ${entry.label}` : entry.key));

const channel = { type: 'group', isChannel: true, decryptedTitle: 'Новости' } as const;
const WORK_SPACE_SEARCH = {
  ...EMPTY_SEARCH,
  activeSpaceId: 'work',
  conversations: [
    direct('1', 'Анна', { spaceId: 'work' }),
    direct('2', 'Борис'),
    direct('3', '', { ...channel, participantId: null, spaceId: 'work' }),
  ],
  contacts: [user('Анна'), user('Борис'), user('Вера')],
  members: ['Анна', 'Глеб', 'me'].map((userId) => ({ userId, user: user(userId) }) as SpaceMember),
  suggestedBots: [],
  botCards: {},
};

test.each([
  ['chats', 'анна', ['chat:1']],
  ['chats', 'борис', ['chat:2', 'contact:Борис']], // has a chat in another space
  ['chats', 'вера', ['contact:Вера']],
  ['chats', 'глеб', ['contact:Глеб']],
  ['chats', 'me', []],
  ['chats', '', ['recent:Анна:work', 'recent:Борис:null', 'member:Анна', 'member:Глеб', 'contact:Вера']],
  ['chats', '@novosti', ['handle']],
  ['channels', ' @novosti ', ['handle']],
  ['channels', 'новости', ['chat:3']],
  ['apps', '@novosti', ['handle']],
  ['bots', `${settings.shortLinkSite}/@novosti`, ['handle']],
  ['chats', '@no', []],
] as const)('in the %s tab, "%s" finds %j', (tab, text, keys) => {
  const found = buildSearchEntries(tab, { ...WORK_SPACE_SEARCH, text, query: normalizeSearchQuery(text) });
  expect(summarize(found).filter((line) => !line.startsWith('#'))).toEqual(keys);
});

test('chats are sorted by match quality, then by recency, and no one is listed twice', () => {
  const entries = buildChatEntries({
    ...EMPTY_SEARCH,
    query: 'Ан',
    conversations: [
      direct('1', 'Иван', { pinned: true, lastMessageAt: '1' }),
      direct('2', 'x', { participantUsername: 'Анна_k', lastMessageAt: '3' }),
      direct('3', 'Анна', { lastMessageAt: '2' }),
    ],
    contacts: [user('Анна'), user('Антон'), user('x', { displayAlias: 'Тоня' })],
    directory: { status: 'success', results: [user('Антон'), user('Иван'), user('Анфиса')] },
  });
  expect(summarize(entries)).toEqual([
    '# Чаты',
    'chat:3',
    'chat:1',
    'chat:2',
    '# Контакты',
    'contact:Антон',
    '# Глобальный поиск',
    'user:Анфиса',
  ]);
});

test('someone known from another space is still offered for a chat in this one', () => {
  const entries = buildChatEntries({
    ...EMPTY_SEARCH,
    query: 'анна',
    conversations: [direct('1', 'Анна', { spaceId: 'work' })],
    directory: { status: 'success', results: [user('Анна')] },
  });
  expect(summarize(entries)).toEqual(['# Чаты', 'chat:1', '# Глобальный поиск', 'user:Анна']);
});

test.each([
  ['loading', ['# Глобальный поиск', 'loading']],
  ['error', ['# Глобальный поиск', 'error']],
  ['success', []], // an empty list says that nothing was found
] as const)('without matches, a directory search with status "%s" is shown as %j', (status, expected) => {
  const directory = { status, results: [] };
  const search = { ...WORK_SPACE_SEARCH, conversations: [], query: 'марина', text: 'марина', directory };
  for (const tab of ['chats', 'bots', 'apps'] as const) {
    expect(summarize(buildSearchEntries(tab, search))).toEqual(expected);
  }
});

test('a group is found by its description, which is then displayed', () => {
  const group = { ...direct('1', ''), type: 'group', decryptedTitle: 'Дом' } as LocalConversationRecord;
  const [, entry] = buildChatEntries({
    ...EMPTY_SEARCH,
    query: 'сосед',
    conversations: [group],
    descriptionById: { 1: 'Чат соседей' },
  });
  expect(entry).toMatchObject({ kind: 'chat', subtitle: 'Чат соседей' });
});

test('a long section is truncated until it is expanded', () => {
  const conversations = Array.from({ length: 7 }, (_, index) => direct(String(index), `Анна ${index}`));
  const short = buildChatEntries({ ...EMPTY_SEARCH, query: 'анна', conversations });
  expect(short).toHaveLength(6);
  expect(short[0]).toMatchObject({ section: 'chats', isExpanded: false });
  expect(
    buildChatEntries({
      ...EMPTY_SEARCH,
      query: 'анна',
      conversations,
      expanded: new Set(['chats'] as const),
    }),
  ).toHaveLength(8);
});

test('suggestions start with the most recent chats', () => {
  const entries = buildSuggestionEntries({
    ...EMPTY_SEARCH,
    conversations: [
      direct('1', 'a', { lastMessageAt: '1' }),
      direct('2', 'b', { lastMessageAt: '2' }),
      direct('3', 'z'),
    ],
    contacts: [user('a'), user('b'), user('c')],
  });
  expect(summarize(entries)).toEqual([
    '# Недавно общались',
    'recent:b:null',
    'recent:a:null',
    '# Контакты',
    'contact:c',
  ]);
});

test("the user's own channels come first, then public ones by size", () => {
  const own = {
    ...direct('1', ''),
    type: 'group',
    isChannel: true,
    decryptedTitle: 'Дом',
  } as LocalConversationRecord;
  const open = (id: string, memberCount: number, isChannel = true) =>
    ({ id, title: id, memberCount, isChannel, isOpen: id !== 'закрытый' }) as OpenGroup;
  const entries = buildChannelEntries({
    ...EMPTY_SEARCH,
    query: '',
    conversations: [own],
    openGroups: [open('малый', 2), open('группа', 9, false), open('большой', 7), open('закрытый', 8)],
  });
  expect(summarize(entries)).toEqual([
    '# Ваши каналы',
    'chat:1',
    '# Публичные каналы',
    'group:большой',
    'group:малый',
  ]);
});

test('bots the user talks to come first, each listed once; bots with a mini app have their own tab', () => {
  const bot = { participantIsBot: true };
  const search = {
    ...EMPTY_SEARCH,
    query: '',
    conversations: [
      direct('1', 'b', { ...bot, lastMessageAt: '2' }),
      direct('2', 'b', { ...bot, spaceId: 's' }),
      direct('3', 'карта', bot),
    ],
    suggestedBots: [user('b'), user('c'), user('игра'), user('известный')],
    activeSpaceId: 's',
    botCards: {
      карта: { info: { menuButton: { type: 'web_app', text: 'Карта' } } },
      игра: { info: { mainApp: {}, userCount: 2 } },
      известный: { info: { userCount: 21 } },
    },
  };
  const bots = buildBotEntries('bots', search);
  expect(summarize(bots)).toEqual([
    '# Ваши боты',
    'chat:2',
    '# Вам может быть интересно',
    'bot:известный',
    'bot:c',
  ]);
  expect(bots[3]).toMatchObject({ subtitle: '21 пользователь' });
  expect(summarize(buildBotEntries('apps', search))).toEqual([
    '# Ваши приложения',
    'chat:3',
    '# Вам может быть интересно',
    'bot:игра',
  ]);
});
