import { formatBotUsers } from '@/features/chat/header/header-texts';
import type { OpenGroup } from '@/features/groups/joining/open-groups';
import { builtInChatName } from '@/messaging/chat-texts';
import { formatSubscriberCount } from '@/model/count-texts';
import { foldForSearch } from '@/model/graphemes';
import { extractHandle } from '@/model/search-query';
import { spaceIdOf } from '@/model/spaces';
import type { BotInfo } from '@/model/types/bots';
import type { Contact, UserSummary } from '@/model/types/people';
import type { SpaceMember } from '@/model/types/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { type QueryStatus, type QueryStatusRow, withStatusRow } from '@/ui/query-status';
import type { UserSearchState } from '../../people/use-debounced-user-search';
import type { MessageTextMatch } from './message-matches';
import { rankMatches } from './rank-matches';
import type { SearchTab } from './search-pill-tabs';

export type SectionId =
  | 'chats'
  | 'contacts'
  | 'recent'
  | 'space-members'
  | 'my-channels'
  | 'public-channels'
  | 'my-apps'
  | 'other-apps'
  | 'my-bots'
  | 'other-bots';

export type SearchEntry =
  | { kind: 'header'; key: string; label: string; section?: SectionId; isExpanded?: boolean }
  | { kind: 'chat'; key: string; chat: LocalConversationRecord; subtitle: string | null }
  | { kind: 'message'; key: string; chat: LocalConversationRecord; match: MessageTextMatch }
  /** `spaceId` is the space of the chat with this person, by default the active one. */
  | {
      kind: 'person';
      key: string;
      user: UserSummary;
      spaceId?: string | null;
      subtitle?: string;
      /** A bot whose mini app opens from the row. */
      hasApp?: boolean;
    }
  /** A group the user has not joined yet. */
  | { kind: 'group'; key: string; group: OpenGroup }
  /** The user, bot, group or channel that owns the typed handle. */
  | { kind: 'handle'; key: string; handle: string }
  | QueryStatusRow;

/** Number of entries in a collapsed section. */
const COLLAPSED_COUNT = 5;
const MESSAGE_MIN_LENGTH = 2;
/** Rank of chats that match only by their description, which is then displayed. */
const DESCRIPTION_RANK = 3;

interface LocalData {
  conversations: LocalConversationRecord[];
  contacts: Contact[];
  /** Members of the active space, including the user; empty for the global space. */
  members: SpaceMember[];
  ownId: string | null;
  expanded: ReadonlySet<SectionId>;
}

interface SearchData extends LocalData {
  /** Without a leading "@". */
  query: string;
  activeSpaceId: string;
  descriptionById: Readonly<Record<string, string>>;
  directory: UserSearchState;
  openGroups: OpenGroup[];
  openGroupsStatus: QueryStatus;
  matches: MessageTextMatch[];
}

interface AllSearchData extends SearchData, BotTabData {
  /** Exactly as typed. */
  text: string;
}

/** Returns the results of a tab. With an empty query, the first tab suggests people to write to. */
export function buildSearchEntries(tab: SearchTab, search: AllSearchData): SearchEntry[] {
  const handle = extractHandle(search.text);
  const entries = buildTabEntries(tab, search);
  return handle ? [{ kind: 'handle', key: 'handle', handle }, ...entries] : entries;
}

function buildTabEntries(tab: SearchTab, search: AllSearchData): SearchEntry[] {
  if (tab === 'channels') return buildChannelEntries(search);
  if (tab === 'apps' || tab === 'bots') return buildBotEntries(tab, search);
  return search.query ? buildChatEntries(search) : buildSuggestionEntries(search);
}

export const shouldSearchMessages = (query: string): boolean => query.length >= MESSAGE_MIN_LENGTH;

export function buildChatEntries(search: SearchData): SearchEntry[] {
  const { conversations, contacts, expanded, directory, matches } = search;
  const foldedQuery = foldForSearch(search.query);
  const isMatch = (text: string | null | undefined) => foldForSearch(text).includes(foldedQuery);
  const contactsById = new Map(contacts.map((contact) => [contact.id, contact]));

  const chats = rankMatches(sortNewestFirst(conversations), (chat) => [
    isMatch(contactsById.get(chat.participantId ?? '')?.displayAlias),
    [builtInChatName(chat), chat.decryptedTitle, chat.title, chat.participantDisplayName].some(isMatch),
    isMatch(chat.participantUsername),
    isMatch(search.descriptionById[chat.conversationId]),
  ]);
  const people = rankMatches(
    [...contacts, ...listMembersWithoutContact(search, contactsById)],
    (person: Contact) => [
      isMatch(person.displayAlias),
      isMatch(person.displayName),
      isMatch(person.username),
    ],
  );
  // People with a chat only in another space are still offered for a chat in this one.
  const chatsHere = chats.filter(({ item }) => spaceIdOf(item) === search.activeSpaceId);
  const idsWithChatHere = new Set(chatsHere.map(({ item }) => item.participantId));
  const listedIds = new Set([...idsWithChatHere, ...people.map(({ item }) => item.id)]);
  const otherUsers = directory.results.filter(({ id }) => !listedIds.has(id));
  const chatsById = new Map(conversations.map((chat) => [chat.conversationId, chat]));

  return [
    ...buildSection(
      'chats',
      'Чаты',
      chats.map(({ item: chat, rank }) => {
        const description = search.descriptionById[chat.conversationId] ?? null;
        return chatEntry(chat, rank === DESCRIPTION_RANK ? description : null);
      }),
      expanded,
    ),
    ...buildSection(
      'contacts',
      'Контакты',
      people
        .filter(({ item }) => !idsWithChatHere.has(item.id))
        .map(({ item }) => personEntry('contact', item)),
      expanded,
    ),
    ...withHeader(
      'Глобальный поиск',
      withStatusRow(
        otherUsers.map((user) => personEntry('user', user)),
        directory.status,
      ),
    ),
    ...withHeader(
      'Группы',
      search.openGroups.filter(({ isChannel, title }) => !isChannel && isMatch(title)).map(groupEntry),
    ),
    ...withHeader(
      'Сообщения',
      matches.flatMap((match): SearchEntry[] => {
        const chat = chatsById.get(match.conversationId);
        return chat ? [{ kind: 'message', key: `message:${match.messageId}`, chat, match }] : [];
      }),
    ),
  ];
}

/** Suggests people to write to before anything is typed. */
export function buildSuggestionEntries(data: LocalData): SearchEntry[] {
  const { conversations, contacts, members, expanded } = data;
  const contactsById = new Map(contacts.map((contact) => [contact.id, contact]));
  const recentByKey = new Map<string, SearchEntry & { kind: 'person' }>();
  for (const { type, isSaved, participantId, spaceId } of sortNewestFirst(conversations)) {
    const contact = contactsById.get(participantId ?? '');
    if (type !== 'direct' || isSaved || !contact) continue;
    const key = `recent:${contact.id}:${spaceId}`;
    if (!recentByKey.has(key)) recentByKey.set(key, { kind: 'person', key, user: contact, spaceId });
  }
  const recentPeople = [...recentByKey.values()];
  const visiblePeople = expanded.has('recent') ? recentPeople : recentPeople.slice(0, COLLAPSED_COUNT);
  const listedIds = new Set([
    ...visiblePeople.map(({ user }) => user.id),
    ...members.map(({ userId }) => userId),
  ]);
  return [
    ...buildSection('recent', 'Недавно общались', recentPeople, expanded),
    ...buildSection(
      'space-members',
      'Участники пространства',
      listOtherMembers(data).map((user) => personEntry('member', user)),
      expanded,
    ),
    ...withHeader(
      'Контакты',
      contacts.filter(({ id }) => !listedIds.has(id)).map((contact) => personEntry('contact', contact)),
    ),
  ];
}

/** Lists the user's channels, then those they can subscribe to. */
export function buildChannelEntries({
  query,
  conversations,
  openGroups,
  openGroupsStatus,
  expanded,
}: Pick<
  SearchData,
  'query' | 'conversations' | 'openGroups' | 'openGroupsStatus' | 'expanded'
>): SearchEntry[] {
  const foldedQuery = foldForSearch(query);
  const isMatch = (title: string | null) => foldForSearch(title).includes(foldedQuery);
  const ownChannels = sortNewestFirst(conversations).filter(
    ({ isChannel, decryptedTitle, title }) => isChannel && isMatch(decryptedTitle ?? title),
  );
  const publicChannels = openGroups
    .filter(({ isChannel, isOpen, title }) => isChannel && isOpen && isMatch(title))
    .sort((a, b) => b.memberCount - a.memberCount);
  return [
    ...buildSection(
      'my-channels',
      'Ваши каналы',
      ownChannels.map((chat) => chatEntry(chat, formatSubscriberCount(chat.memberCount ?? 0))),
      expanded,
    ),
    ...buildSection(
      'public-channels',
      'Публичные каналы',
      withStatusRow(publicChannels.map(groupEntry), openGroupsStatus),
      expanded,
    ),
  ];
}

interface BotSearchData extends Pick<SearchData, 'query' | 'conversations' | 'directory'> {
  suggestedBots: UserSummary[];
  activeSpaceId: string;
}

/** Returns the chats with matching bots, and the matching bots that the user has no chat with yet. */
export function findMatchingBots({
  query,
  conversations,
  directory,
  suggestedBots,
  activeSpaceId,
}: BotSearchData) {
  const foldedQuery = foldForSearch(query);
  const chatsByBotId = new Map<string, LocalConversationRecord>();
  for (const chat of sortNewestFirst(conversations)) {
    const { participantId, participantIsBot, participantDisplayName, participantUsername } = chat;
    if (!participantIsBot || !participantId) continue;
    const names = [participantDisplayName, participantUsername];
    if (!names.some((name) => foldForSearch(name).includes(foldedQuery))) continue;
    // A bot with chats in several spaces is listed once.
    if (!chatsByBotId.has(participantId) || spaceIdOf(chat) === activeSpaceId)
      chatsByBotId.set(participantId, chat);
  }
  const idsWithChat = new Set(conversations.map(({ participantId }) => participantId));
  const offeredBots = query ? directory.results.filter(({ isBot }) => isBot) : suggestedBots;
  const botsWithoutChat = offeredBots.filter(({ id }) => !idsWithChat.has(id));
  return { chatsByBotId, botsWithoutChat };
}

interface BotTabData extends BotSearchData, Pick<SearchData, 'expanded'> {
  /** Bot info by bot id. Loads after the bots themselves. */
  botCards: Readonly<Record<string, { info: BotInfo }>>;
  suggestedStatus: QueryStatus;
}

/** Returns whether a bot has a mini app; false until its info has loaded. */
export const hasMiniApp = (bot: BotInfo | undefined) =>
  Boolean(bot?.mainApp || bot?.menuButton?.type === 'web_app');

/** Lists the bots the user talks to, then others: with a mini app or without one, depending on the tab. */
export function buildBotEntries(tab: 'apps' | 'bots', search: BotTabData): SearchEntry[] {
  const { query, directory, suggestedStatus, expanded, botCards } = search;
  const { chatsByBotId, botsWithoutChat } = findMatchingBots(search);
  const belongsToTab = (id: string) => (tab === 'apps') === hasMiniApp(botCards[id]?.info);
  const getUserCount = (id: string) => botCards[id]?.info.userCount;
  const subtitle = (id: string) => {
    const count = getUserCount(id);
    return count === undefined ? 'бот' : formatBotUsers(count);
  };
  const otherBots = botsWithoutChat
    .filter(({ id }) => belongsToTab(id))
    .sort((a, b) => (getUserCount(b.id) ?? 0) - (getUserCount(a.id) ?? 0))
    .map((user) => ({ ...personEntry('bot', user), subtitle: subtitle(user.id), hasApp: tab === 'apps' }));
  return [
    ...buildSection(
      tab === 'apps' ? 'my-apps' : 'my-bots',
      tab === 'apps' ? 'Ваши приложения' : 'Ваши боты',
      [...chatsByBotId].filter(([id]) => belongsToTab(id)).map(([id, chat]) => chatEntry(chat, subtitle(id))),
      expanded,
    ),
    ...buildSection(
      tab === 'apps' ? 'other-apps' : 'other-bots',
      query ? 'Глобальный поиск' : 'Вам может быть интересно',
      withStatusRow(otherBots, query ? directory.status : suggestedStatus),
      expanded,
    ),
  ];
}

const groupEntry = (group: OpenGroup): SearchEntry => ({ kind: 'group', key: `group:${group.id}`, group });

const chatEntry = (chat: LocalConversationRecord, subtitle: string | null): SearchEntry => ({
  kind: 'chat',
  key: `chat:${chat.conversationId}`,
  chat,
  subtitle,
});

const listOtherMembers = ({ members, ownId }: Pick<LocalData, 'members' | 'ownId'>): UserSummary[] =>
  members.map(({ user }) => user).filter(({ id, isBot }) => !isBot && id !== ownId);

const listMembersWithoutContact = (data: LocalData, contacts: ReadonlyMap<string, Contact>): UserSummary[] =>
  listOtherMembers(data).filter(({ id }) => !contacts.has(id));

/** Sorts by recency only; pinned chats do not come first here. */
function sortNewestFirst(conversations: LocalConversationRecord[]): LocalConversationRecord[] {
  const time = (chat: LocalConversationRecord) => chat.lastMessageAt ?? '';
  return [...conversations].sort((a, b) => {
    if (time(a) === time(b)) return 0;
    return time(a) > time(b) ? -1 : 1;
  });
}

const personEntry = (prefix: string, user: UserSummary): SearchEntry & { kind: 'person' } => ({
  kind: 'person',
  key: `${prefix}:${user.id}`,
  user,
});

const withHeader = (label: string, entries: SearchEntry[]): SearchEntry[] =>
  entries.length === 0 ? [] : [{ kind: 'header', key: `header:${label}`, label }, ...entries];

function buildSection(
  id: SectionId,
  label: string,
  entries: SearchEntry[],
  expanded: ReadonlySet<SectionId>,
) {
  if (entries.length <= COLLAPSED_COUNT) return withHeader(label, entries);
  const isExpanded = expanded.has(id);
  const header: SearchEntry = { kind: 'header', key: `header:${label}`, label, section: id, isExpanded };
  return [header, ...(isExpanded ? entries : entries.slice(0, COLLAPSED_COUNT))];
}
