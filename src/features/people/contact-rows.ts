import { foldForSearch } from '@/model/graphemes';
import { rankPersonMatch } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import type { Contact } from '@/model/types/people';
import type { DeviceContactEntry } from '@/store/phone-book/people-to-invite';

export type ContactsPaneRow =
  | { kind: 'registered'; key: string; contact: Contact }
  | { kind: 'header'; key: string; label: string }
  | { kind: 'device'; key: string; contact: DeviceContactEntry };

interface FoundContacts {
  contacts: Contact[];
  toInvite: DeviceContactEntry[];
}

const contains = (name: string, query: string) => name.includes(query);

/** `chatPartnerIds`: users with whom there is a chat; if given, they come first. */
export function findContacts(
  contacts: Contact[],
  toInvite: DeviceContactEntry[],
  text: string,
  chatPartnerIds: ReadonlySet<string> | null,
): FoundContacts {
  const query = foldForSearch(normalizeSearchQuery(text));
  if (query === '') return { contacts, toInvite };
  const matches = contacts.filter(
    (contact) => rankPersonMatch(query, contact, contact.displayAlias, contains) !== null,
  );
  return {
    contacts: chatPartnerIds
      ? [
          ...matches.filter(({ id }) => chatPartnerIds.has(id)),
          ...matches.filter(({ id }) => !chatPartnerIds.has(id)),
        ]
      : matches,
    toInvite: toInvite.filter(({ name }) => foldForSearch(name).includes(query)),
  };
}

/** Returns the rows of one space, or those of all contacts and of people to invite. */
export function buildContactsPaneRows(
  { contacts, toInvite }: FoundContacts,
  spaceId: string | null,
  spaceIdsByUser: Readonly<Record<string, readonly string[]>> | null,
): ContactsPaneRow[] {
  const visibleContacts = spaceId
    ? contacts.filter(({ id }) => spaceIdsByUser?.[id]?.includes(spaceId))
    : contacts;
  const rows = visibleContacts.map(
    (contact): ContactsPaneRow => ({ kind: 'registered', key: contact.id, contact }),
  );
  if (spaceId || toInvite.length === 0) return rows;
  return [
    ...rows,
    { kind: 'header', key: 'not-in-app-header', label: 'Ещё не в Kestrup' },
    ...toInvite.map((contact): ContactsPaneRow => ({ kind: 'device', key: contact.key, contact })),
  ];
}
