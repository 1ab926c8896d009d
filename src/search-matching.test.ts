import { expect, test } from 'vitest';
import { findMatchingPeople } from '@/features/bots/picker-people';
import { getPanelRows } from '@/features/bots/threads/panel-rows';
import { findCalls } from '@/features/calls/log/call-log';
import { findPeople } from '@/features/calls/new-call/find-people';
import { listPickableContacts } from '@/features/cards/card-contacts';
import { matchMentions } from '@/features/chat/composer/suggestions/typed-text';
import { matchMessageTexts } from '@/features/chat-list/search/message-matches';
import {
  buildChannelEntries,
  buildChatEntries,
  findMatchingBots,
} from '@/features/chat-list/search/search-entries';
import { findBotCandidates, findMemberCandidates } from '@/features/communities/joining/member-candidates';
import { createSearchRows } from '@/features/feed/screens/search-rows';
import { findContacts } from '@/features/people/contact-rows';
import { memberMatchesQuery } from '@/features/spaces/details/space-rules';
import { matchesChatName } from '@/messaging/chat-texts';

const NAME = 'Пётр Алёшин';
const person = { id: 'petr', displayName: NAME, username: 'petr' } as never;
const chat = {
  conversationId: 'chat',
  type: 'direct',
  spaceId: null,
  lastMessageAt: null,
  participantId: 'petr',
  participantDisplayName: NAME,
  participantIsBot: true,
} as never;
const channel = { conversationId: 'channel', type: 'group', isChannel: true, title: NAME } as never;
const message = { messageId: 'message', renderText: `Это ${NAME}` } as never;
const call = { peerUserId: 'petr', peerDisplayName: NAME } as never;
const thread = { id: 'thread', title: NAME } as never;
/** Parameters of all searches, with nothing to find. */
const NOTHING = {
  conversations: [],
  contacts: [],
  members: [],
  openGroups: [],
  matches: [],
  suggestedBots: [],
  openGroupsStatus: 'success' as const,
  ownId: 'me',
  activeSpaceId: 'space',
  spaceId: null,
  items: [],
  chats: [],
  descriptionById: {},
  expanded: new Set<never>(),
  directory: { status: 'success' as const, results: [] },
};

const SEARCHES: Record<string, (query: string) => unknown[]> = {
  chats: (query) => buildChatEntries({ ...NOTHING, query, conversations: [chat] }),
  contacts: (query) => buildChatEntries({ ...NOTHING, query, contacts: [person] }),
  channels: (query) => buildChannelEntries({ ...NOTHING, query, conversations: [channel] }),
  bots: (query) => [...findMatchingBots({ ...NOTHING, query, conversations: [chat] }).chatsByBotId],
  'where to forward': (query) => [chat].filter((item) => matchesChatName(item, null, query)),
  messages: (query) => matchMessageTexts([message], query, 5),
  feed: (query) => createSearchRows({ ...NOTHING, query, chats: [chat] }),
  'contacts tab': (query) => findContacts([person], [], query, null).contacts,
  'to invite': (query) => findContacts([], [{ name: NAME } as never], query, null).toInvite,
  'calls made': (query) => findCalls([call], query, {}),
  'whom to call': (query) => findPeople([person], query),
  'contact cards': (query) => listPickableContacts([person], 'attach', query),
  'new members': (query) => findMemberCandidates([person], [], () => false, query),
  'new bots': (query) => findBotCandidates([chat], () => false, query),
  'members of a space': (query) =>
    [person].filter((user) => memberMatchesQuery({ user } as never, null, query)),
  mentions: (query) => matchMentions(query, [person], {}),
  'people for a mini app': (query) => findMatchingPeople(query, [person], [], () => null, new Set()),
  'threads of a bot': (query) => getPanelRows([thread], {}, {}, query),
};

test.each(Object.entries(SEARCHES))('%s: "ё" and "е" match each other', (_name, search) => {
  for (const query of ['петр', 'Пётр', 'АЛЕШИН']) expect(search(query), query).not.toEqual([]);
  expect(search('пятр')).toEqual([]);
});

test('a match is highlighted at its position', () => {
  expect(matchMessageTexts([message], 'алешин', 5)).toMatchObject([{ matchStart: 9, matchLength: 6 }]);
});
