import type { ContactCard } from '@/model/contents/contact';
import { resolveContactName } from '@/model/people';
import type { PersonRecord } from '@/model/types/people';
import type { SessionUser } from '@/model/types/session';
import type { AddressBookEntry } from '@/platform/address-book-types';

/** Returns the user's own card, to share on request. */
export function ownContactCard(user: SessionUser): ContactCard {
  const { id, displayName, username, phone, email } = user;
  return {
    name: displayName?.trim() || username || '',
    phones: phone ? [phone] : [],
    emails: email ? [email] : [],
    userId: id,
    ...(username && { username }),
  };
}

/** Returns the card of another user, without the account's e-mail address. */
export function profileContactCard(
  person: PersonRecord & { phone?: string | null },
  alias?: string | null,
): ContactCard {
  return {
    name: resolveContactName(person, alias).trim(),
    phones: person.phone ? [person.phone] : [],
    emails: [],
    userId: person.id,
    ...(person.username && { username: person.username }),
  };
}

const trimmed = (text: string | null) => text?.trim() ?? '';
const distinct = (texts: string[]) => [...new Set(texts.map(trimmed).filter(Boolean))];

/** Returns null for an entry with neither a name nor a number. */
export function addressBookCard(entry: AddressBookEntry): ContactCard | null {
  const firstName = trimmed(entry.firstName);
  const lastName = trimmed(entry.lastName);
  const organization = trimmed(entry.company);
  const phones = distinct(entry.phones);
  const name =
    trimmed(entry.fullName) || [firstName, lastName].filter(Boolean).join(' ') || organization || phones[0];
  if (!name) return null;
  return {
    name,
    ...(firstName && { firstName }),
    ...(lastName && { lastName }),
    ...(organization && { organization }),
    phones,
    emails: distinct(entry.emails),
  };
}

const escaped = (text: string) =>
  text
    .replace(/\\/g, '\\\\')
    .replace(/\r\n|\r|\n/g, '\\n')
    .replace(/[,;]/g, '\\$&');

/** Serialises the card as vCard 3.0. */
export function contactToVcard(card: ContactCard): string {
  const { name, firstName, lastName, organization, phones, emails } = card;
  const givenName = firstName || (lastName ? '' : name);
  return [
    'BEGIN:VCARD',
    'VERSION:3.0',
    `FN:${escaped(name)}`,
    `N:${escaped(lastName || '')};${escaped(givenName)};;;`,
    ...(organization ? [`ORG:${escaped(organization)}`] : []),
    ...phones.map((phone) => `TEL;TYPE=CELL:${escaped(phone)}`),
    ...emails.map((email) => `EMAIL:${escaped(email)}`),
    'END:VCARD',
  ].join('\r\n');
}
