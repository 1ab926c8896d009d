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

/** Returns the card of another user, without the account's email address. */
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

const trimText = (text: string | null) => text?.trim() ?? '';
const uniqueTexts = (texts: string[]) => [...new Set(texts.map(trimText).filter(Boolean))];

/** Returns null for an entry with neither a name nor a number. */
export function addressBookCard(entry: AddressBookEntry): ContactCard | null {
  const firstName = trimText(entry.firstName);
  const lastName = trimText(entry.lastName);
  const organization = trimText(entry.company);
  const phones = uniqueTexts(entry.phones);
  const name =
    trimText(entry.fullName) || [firstName, lastName].filter(Boolean).join(' ') || organization || phones[0];
  if (!name) return null;
  return {
    name,
    ...(firstName && { firstName }),
    ...(lastName && { lastName }),
    ...(organization && { organization }),
    phones,
    emails: uniqueTexts(entry.emails),
  };
}

const escapeVcardText = (text: string) =>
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
    `FN:${escapeVcardText(name)}`,
    `N:${escapeVcardText(lastName || '')};${escapeVcardText(givenName)};;;`,
    ...(organization ? [`ORG:${escapeVcardText(organization)}`] : []),
    ...phones.map((phone) => `TEL;TYPE=CELL:${escapeVcardText(phone)}`),
    ...emails.map((email) => `EMAIL:${escapeVcardText(email)}`),
    'END:VCARD',
  ].join('\r\n');
}
