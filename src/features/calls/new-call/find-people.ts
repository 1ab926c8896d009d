import { rankPersonMatch } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import type { Contact } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';

const MAX_RECENT_CONTACTS = 5;

/** Returns the best matches first, or all contacts in their own order for an empty query. */
export function findPeople(contacts: Contact[], text: string): Contact[] {
  const query = normalizeSearchQuery(text);
  if (!query) return contacts;
  return contacts
    .flatMap((contact) => {
      const rank = rankPersonMatch(query, contact, contact.displayAlias);
      return rank === null ? [] : { contact, rank };
    })
    .sort((a, b) => a.rank - b.rank)
    .map(({ contact }) => contact);
}

type Chat = Pick<LocalConversationRecord, 'type' | 'participantId' | 'updatedAt' | 'lastMessageAt'>;

/** Returns the contacts whose chats were active most recently. */
export function getRecentContacts(contacts: Contact[], chats: Chat[]): Contact[] {
  const lastTimes = new Map<string, string>();
  for (const { type, participantId, updatedAt, lastMessageAt } of chats) {
    if (type !== 'direct' || !participantId) continue;
    const time = lastMessageAt ?? updatedAt;
    if (time > (lastTimes.get(participantId) ?? '')) lastTimes.set(participantId, time);
  }
  const getLastTime = ({ id }: Contact) => lastTimes.get(id) ?? '';
  return contacts
    .filter(({ id }) => lastTimes.has(id))
    .sort((a, b) => (getLastTime(a) < getLastTime(b) ? 1 : -1))
    .slice(0, MAX_RECENT_CONTACTS);
}
