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
const SHORT_SECTION = 5;
const MESSAGE_MIN_LENGTH = 2;

interface Known {
  conversations: LocalConversationRecord[];
  contacts: Contact[];
  /** Members of the active space, including the user; empty for the global space. */
  members: SpaceMember[];
  ownId: string | null;
  expanded: ReadonlySet<SectionId>;
}

interface Sought extends Known {
  /** Without a leading "@". */
  query: string;
  activeSpaceId: string;
  descriptionById: Readonly<Record<string, string>>;
  directory: UserSearchState;
  openGroups: OpenGroup[];
  openGroupsStatus: QueryStatus;
  matches: MessageTextMatch[];
}

interface Everything extends Sought, BotsKnown {
  /** Exactly as typed. */
  text: string;
}

/** Returns the results of a tab. With an empty query, the first tab suggests people to write to. */
export function buildSearchEntries(tab: SearchTab, sought: Everything): SearchEntry[] {
  const handle = extractHandle(sought.text);
  return [
    ...(handle ? [{ kind: 'handle' as const, key: 'handle', handle }] : []),
    ...(tab === 'channels'
      ? buildChannelEntries(sought)
      : tab === 'apps' || tab === 'bots'
        ? buildBotEntries(tab, sought)
        : sought.query
          ? buildChatEntries(sought)
          : buildSuggestionEntries(sought)),
  ];
}

export const shouldSearchMessages = (query: string): boolean => query.length >= MESSAGE_MIN_LENGTH;

export function buildChatEntries(sought: Sought): SearchEntry[] {
  const { conversations, contacts, expanded, directory, matches } = sought;
  const wanted = foldForSearch(sought.query);
  const has = (text: string | null | undefined) => foldForSearch(text).includes(wanted);
  const contactsById = new Map(contacts.map((contact) => [contact.id, contact]));

  const chats = rankMatches(newestFirst(conversations), (chat) => [
    has(contactsById.get(chat.participantId ?? '')?.displayAlias),
    [builtInChatName(chat), chat.decryptedTitle, chat.title, chat.participantDisplayName].some(has),
    has(chat.participantUsername),
    has(sought.descriptionById[chat.conversationId]),
  ]);
  const people = rankMatches([...contacts, ...unknownMembers(sought, contactsById)], (person: Contact) => [
    has(person.displayAlias),
    has(person.displayName),
    has(person.username),
  ]);
  // People with a chat only in another space are still offered for a chat in this one.
  const chatsHere = chats.filter(({ item }) => spaceIdOf(item) === sought.activeSpaceId);
  const withChatHere = new Set(chatsHere.map(({ item }) => item.participantId));
  const listed = new Set([...withChatHere, ...people.map(({ item }) => item.id)]);
  const others = directory.results.filter(({ id }) => !listed.has(id));
  const chatsById = new Map(conversations.map((chat) => [chat.conversationId, chat]));

  return [
    ...section(
      'chats',
      'Чаты',
      chats.map(({ item: chat, rank }) =>
        chatEntry(chat, rank === 3 ? (sought.descriptionById[chat.conversationId] ?? null) : null),
      ),
      expanded,
    ),
    ...section(
      'contacts',
      'Контакты',
      people.filter(({ item }) => !withChatHere.has(item.id)).map(({ item }) => personEntry('contact', item)),
      expanded,
    ),
    ...titled(
      'Глобальный поиск',
      withStatusRow(
        others.map((user) => personEntry('user', user)),
        directory.status,
      ),
    ),
    ...titled(
      'Группы',
      sought.openGroups.filter(({ isChannel, title }) => !isChannel && has(title)).map(groupEntry),
    ),
    ...titled(
      'Сообщения',
      matches.flatMap((match): SearchEntry[] => {
        const chat = chatsById.get(match.conversationId);
        return chat ? [{ kind: 'message', key: `message:${match.messageId}`, chat, match }] : [];
      }),
    ),
  ];
}

/** Suggests people to write to before anything is typed. */
export function buildSuggestionEntries(known: Known): SearchEntry[] {
  const { conversations, contacts, members, expanded } = known;
  const contactsById = new Map(contacts.map((contact) => [contact.id, contact]));
  const recent = new Map<string, SearchEntry & { kind: 'person' }>();
  for (const { type, isSaved, participantId, spaceId } of newestFirst(conversations)) {
    const contact = contactsById.get(participantId ?? '');
    if (type !== 'direct' || isSaved || !contact) continue;
    const key = `recent:${contact.id}:${spaceId}`;
    if (!recent.has(key)) recent.set(key, { kind: 'person', key, user: contact, spaceId });
  }
  const recents = [...recent.values()];
  const shown = expanded.has('recent') ? recents : recents.slice(0, SHORT_SECTION);
  const listed = new Set([...shown.map(({ user }) => user.id), ...members.map(({ userId }) => userId)]);
  return [
    ...section('recent', 'Недавно общались', recents, expanded),
    ...section(
      'space-members',
      'Участники пространства',
      otherPeople(known).map((user) => personEntry('member', user)),
      expanded,
    ),
    ...titled(
      'Контакты',
      contacts.filter(({ id }) => !listed.has(id)).map((contact) => personEntry('contact', contact)),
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
}: Pick<Sought, 'query' | 'conversations' | 'openGroups' | 'openGroupsStatus' | 'expanded'>): SearchEntry[] {
  const wanted = foldForSearch(query);
  const has = (title: string | null) => foldForSearch(title).includes(wanted);
  const own = newestFirst(conversations).filter(
    ({ isChannel, decryptedTitle, title }) => isChannel && has(decryptedTitle ?? title),
  );
  const open = openGroups
    .filter(({ isChannel, isOpen, title }) => isChannel && isOpen && has(title))
    .sort((a, b) => b.memberCount - a.memberCount);
  return [
    ...section(
      'my-channels',
      'Ваши каналы',
      own.map((chat) => chatEntry(chat, formatSubscriberCount(chat.memberCount ?? 0))),
      expanded,
    ),
    ...section(
      'public-channels',
      'Публичные каналы',
      withStatusRow(open.map(groupEntry), openGroupsStatus),
      expanded,
    ),
  ];
}

interface BotsSought extends Pick<Sought, 'query' | 'conversations' | 'directory'> {
  suggestedBots: UserSummary[];
  activeSpaceId: string;
}

/** Returns the chats with matching bots, and the matching bots that the user has no chat with yet. */
export function matchingBots({ query, conversations, directory, suggestedBots, activeSpaceId }: BotsSought) {
  const wanted = foldForSearch(query);
  const own = new Map<string, LocalConversationRecord>();
  for (const chat of newestFirst(conversations)) {
    const { participantId, participantIsBot, participantDisplayName, participantUsername } = chat;
    if (!participantIsBot || !participantId) continue;
    const names = [participantDisplayName, participantUsername];
    if (!names.some((name) => foldForSearch(name).includes(wanted))) continue;
    // A bot with chats in several spaces is listed once.
    if (!own.has(participantId) || spaceIdOf(chat) === activeSpaceId) own.set(participantId, chat);
  }
  const known = new Set(conversations.map(({ participantId }) => participantId));
  const others = (query ? directory.results.filter(({ isBot }) => isBot) : suggestedBots).filter(
    ({ id }) => !known.has(id),
  );
  return { own, others };
}

interface BotsKnown extends BotsSought, Pick<Sought, 'expanded'> {
  /** Bot info by bot id. Loads after the bots themselves. */
  botCards: Readonly<Record<string, { info: BotInfo }>>;
  suggestedStatus: QueryStatus;
}

/** Whether a bot has a mini app; false until its info has loaded. */
export const hasMiniApp = (bot: BotInfo | undefined) =>
  Boolean(bot?.mainApp || bot?.menuButton?.type === 'web_app');

/** Lists the bots the user talks to, then others: with a mini app or without one, depending on the tab. */
export function buildBotEntries(tab: 'apps' | 'bots', sought: BotsKnown): SearchEntry[] {
  const { query, directory, suggestedStatus, expanded, botCards } = sought;
  const { own, others } = matchingBots(sought);
  const isWanted = (id: string) => (tab === 'apps') === hasMiniApp(botCards[id]?.info);
  const usersOf = (id: string) => botCards[id]?.info.userCount;
  const subtitle = (id: string) => {
    const count = usersOf(id);
    return count === undefined ? 'бот' : formatBotUsers(count);
  };
  const offered = others
    .filter(({ id }) => isWanted(id))
    .sort((a, b) => (usersOf(b.id) ?? 0) - (usersOf(a.id) ?? 0))
    .map((user) => ({ ...personEntry('bot', user), subtitle: subtitle(user.id), hasApp: tab === 'apps' }));
  return [
    ...section(
      tab === 'apps' ? 'my-apps' : 'my-bots',
      tab === 'apps' ? 'Ваши приложения' : 'Ваши боты',
      [...own].filter(([id]) => isWanted(id)).map(([id, chat]) => chatEntry(chat, subtitle(id))),
      expanded,
    ),
    ...section(
      tab === 'apps' ? 'other-apps' : 'other-bots',
      query ? 'Глобальный поиск' : 'Вам может быть интересно',
      withStatusRow(offered, query ? directory.status : suggestedStatus),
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

const otherPeople = ({ members, ownId }: Pick<Known, 'members' | 'ownId'>): UserSummary[] =>
  members.map(({ user }) => user).filter(({ id, isBot }) => !isBot && id !== ownId);

const unknownMembers = (known: Known, contacts: ReadonlyMap<string, Contact>): UserSummary[] =>
  otherPeople(known).filter(({ id }) => !contacts.has(id));

/** Sorts by recency only; pinned chats do not come first here. */
function newestFirst(conversations: LocalConversationRecord[]): LocalConversationRecord[] {
  const time = (chat: LocalConversationRecord) => chat.lastMessageAt ?? '';
  return [...conversations].sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0));
}

const personEntry = (prefix: string, user: UserSummary): SearchEntry & { kind: 'person' } => ({
  kind: 'person',
  key: `${prefix}:${user.id}`,
  user,
});

const titled = (label: string, entries: SearchEntry[]): SearchEntry[] =>
  entries.length === 0 ? [] : [{ kind: 'header', key: `header:${label}`, label }, ...entries];

function section(id: SectionId, label: string, entries: SearchEntry[], expanded: ReadonlySet<SectionId>) {
  if (entries.length <= SHORT_SECTION) return titled(label, entries);
  const isExpanded = expanded.has(id);
  const header: SearchEntry = { kind: 'header', key: `header:${label}`, label, section: id, isExpanded };
  return [header, ...(isExpanded ? entries : entries.slice(0, SHORT_SECTION))];
}
