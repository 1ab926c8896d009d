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
  excluded: ReadonlySet<string>,
): UserSummary[] {
  const people = new Map<string, UserSummary>();
  for (const chat of chats) {
    if (chat.type !== 'direct' || !chat.participantId) continue;
    if (!people.has(chat.participantId)) people.set(chat.participantId, participantFromRecord(chat));
  }
  for (const contact of contacts) if (!people.has(contact.id)) people.set(contact.id, contact);
  return [...people.values()].filter(isSelectable(excluded));
}

const isSelectable =
  (excluded: ReadonlySet<string>) =>
  ({ id, isBot }: UserSummary) =>
    !isBot && !excluded.has(id);

/** Returns the known people who match the text, then those found in the directory. */
export function findMatchingPeople(
  text: string,
  known: UserSummary[],
  searchResults: UserSummary[],
  getAlias: (userId: string) => string | null | undefined,
  excluded: ReadonlySet<string>,
): UserSummary[] {
  const query = foldForSearch(normalizeSearchQuery(text));
  if (!query) return known;
  const matches = known.filter((user) =>
    [resolveContactName(user, getAlias(user.id)), user.username].some((name) =>
      foldForSearch(name).includes(query),
    ),
  );
  const listed = new Set(matches.map(({ id }) => id));
  return [...matches, ...searchResults.filter(isSelectable(excluded)).filter(({ id }) => !listed.has(id))];
}
