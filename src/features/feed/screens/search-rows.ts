import { splitTextTokens } from '@/features/chat/text/text-tokens';
import { rankMatches } from '@/features/chat-list/search/rank-matches';
import type { UserSearchState } from '@/features/people/use-debounced-user-search';
import { builtInChatName } from '@/messaging/chat-texts';
import { foldForSearch } from '@/model/graphemes';
import { stripMarkup } from '@/model/markup';
import { extractHandle, normalizeSearchQuery } from '@/model/search-query';
import { spaceIdOf } from '@/model/spaces';
import type { FeedItem } from '@/model/types/feed';
import type { Contact, UserSummary } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';
import { type QueryStatusRow, withStatusRow } from '@/ui/query-status';

export type SearchRow =
  | { kind: 'handle'; key: string; handle: string }
  | { kind: 'entry'; key: string; item: FeedItem }
  | { kind: 'header'; key: string; label: string }
  | { kind: 'chat'; key: string; chat: LocalConversationRecord }
  | { kind: 'person'; key: string; user: UserSummary; alias?: string | null }
  | QueryStatusRow;

interface SearchInput {
  /** As typed by the user. */
  query: string;
  /** Null for all chats. */
  spaceId: string | null;
  /** Entries of the visible feed that have been loaded. */
  items: FeedItem[];
  chats: LocalConversationRecord[];
  contacts: Contact[];
  directory: UserSearchState;
}

const hasHashtag = ({ text }: FeedItem, hashtag: string) =>
  splitTextTokens(stripMarkup(text ?? '')).some(
    (token) => token.kind === 'hashtag' && foldForSearch(token.text) === hashtag,
  );

/** Searches chats, contacts and other users, and the entries if the query is a hashtag. */
export function createSearchRows({
  query,
  spaceId,
  items,
  chats,
  contacts,
  directory,
}: SearchInput): SearchRow[] {
  const normalizedQuery = foldForSearch(normalizeSearchQuery(query));
  if (!normalizedQuery) return [];
  const matches = (text: string | null | undefined) => foldForSearch(text).includes(normalizedQuery);
  const aliases = new Map(contacts.map(({ id, displayAlias }) => [id, displayAlias]));

  const foundChats = rankMatches(
    chats.filter((chat) => !spaceId || spaceIdOf(chat) === spaceId),
    (chat) => [
      matches(aliases.get(chat.participantId ?? '')),
      [builtInChatName(chat), chat.decryptedTitle, chat.title, chat.participantDisplayName].some(matches),
      matches(chat.participantUsername),
    ],
  );
  const foundContacts = rankMatches(contacts, ({ displayAlias, displayName, username }) => [
    matches(displayAlias),
    matches(displayName),
    matches(username),
  ]);
  const contactIds = new Set(foundContacts.map(({ item }) => item.id));
  const otherUsers = directory.results.filter(({ id }) => !contactIds.has(id));

  const entries = normalizedQuery.startsWith('#')
    ? items.filter((item) => hasHashtag(item, normalizedQuery))
    : [];
  const handle = extractHandle(query);
  return [
    ...withHeader(
      'Записи',
      entries.map((item) => ({ kind: 'entry', key: `entry:${item.messageId}`, item })),
    ),
    ...(handle ? [{ kind: 'handle' as const, key: 'handle', handle }] : []),
    ...withHeader(
      'Чаты',
      foundChats.map(({ item: chat }) => ({ kind: 'chat', key: `chat:${chat.conversationId}`, chat })),
    ),
    ...withHeader(
      'Контакты',
      foundContacts.map(({ item: user }) => ({
        kind: 'person',
        key: `contact:${user.id}`,
        user,
        alias: user.displayAlias,
      })),
    ),
    ...withHeader(
      'Глобальный поиск',
      withStatusRow(
        otherUsers.map((user) => ({ kind: 'person', key: `user:${user.id}`, user })),
        directory.status,
      ),
    ),
  ];
}

const withHeader = (label: string, rows: SearchRow[]): SearchRow[] =>
  rows.length === 0 ? [] : [{ kind: 'header', key: `header:${label}`, label }, ...rows];
