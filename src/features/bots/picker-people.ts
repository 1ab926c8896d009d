import { foldForSearch } from '@/model/graphemes';
import { resolveContactName } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import type { Contact, UserSummary } from '@/model/types/people';
import { participantFromRecord } from '@/storage/conversation-detail';
import type { LocalConversationRecord } from '@/storage/types';

interface KnownPeople {
  chats: readonly LocalConversationRecord[];
  contacts: readonly Contact[];
}

/** Returns people the user chats with, then their contacts, without duplicates or those in `excluded`. */
export function listKnownPeople(
  { chats, contacts }: KnownPeople,
  excludedIds: ReadonlySet<string>,
): UserSummary[] {
  const people = new Map<string, UserSummary>();
  for (const chat of chats) {
    if (chat.type !== 'direct' || !chat.participantId) continue;
    if (!people.has(chat.participantId)) people.set(chat.participantId, participantFromRecord(chat));
  }
  for (const contact of contacts) if (!people.has(contact.id)) people.set(contact.id, contact);
  return [...people.values()].filter(isSelectable(excludedIds));
}

const isSelectable =
  (excludedIds: ReadonlySet<string>) =>
  ({ id, isBot }: UserSummary) =>
    !isBot && !excludedIds.has(id);

/** Returns the known people who match the text, then those found in the directory. */
export function findMatchingPeople(
  text: string,
  knownPeople: UserSummary[],
  searchResults: UserSummary[],
  getAlias: (userId: string) => string | null | undefined,
  excludedIds: ReadonlySet<string>,
): UserSummary[] {
  const query = foldForSearch(normalizeSearchQuery(text));
  if (!query) return knownPeople;
  const matches = knownPeople.filter((user) =>
    [resolveContactName(user, getAlias(user.id)), user.username].some((name) =>
      foldForSearch(name).includes(query),
    ),
  );
  const matchingIds = new Set(matches.map(({ id }) => id));
  return [
    ...matches,
    ...searchResults.filter(isSelectable(excludedIds)).filter(({ id }) => !matchingIds.has(id)),
  ];
}
