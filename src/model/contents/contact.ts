import type { TaggedKind } from './kind';
import { asLabel, asList, asName, asNonEmptyText, omitUndefined, parseTagged } from './values';

export interface ContactCard {
  name: string;
  firstName?: string | null;
  lastName?: string | null;
  phones: string[];
  emails: string[];
  organization?: string | null;
  /** Set if the contact has an account on this service. */
  userId?: string | null;
  username?: string | null;
}

const TAG = ' CONTACT1 ';

export const contactKind: TaggedKind<ContactCard> = {
  tag: TAG,
  parse(text) {
    const value = parseContactMessage(text);
    return value && { caption: `👤 ${value.name}`, value };
  },
  encode: encodeContactMessage,
  can: { edit: false, quote: true, forward: true, copy: true },
};

export function encodeContactMessage(card: ContactCard): string {
  return (
    TAG +
    JSON.stringify({
      n: card.name,
      f: card.firstName || undefined,
      l: card.lastName || undefined,
      p: card.phones.length > 0 ? card.phones : undefined,
      e: card.emails.length > 0 ? card.emails : undefined,
      o: card.organization || undefined,
      u: card.userId || undefined,
      un: card.username || undefined,
    })
  );
}

export function parseContactMessage(text: string | null | undefined): ContactCard | null {
  const card = parseTagged(text, TAG);
  const name = asName(asNonEmptyText(card?.n));
  if (!card || !name) return null;
  return omitUndefined({
    name,
    firstName: asName(asNonEmptyText(card.f)),
    lastName: asName(asNonEmptyText(card.l)),
    phones: parseLabels(card.p),
    emails: parseLabels(card.e),
    organization: asName(asNonEmptyText(card.o)),
    userId: asNonEmptyText(card.u),
    username: asNonEmptyText(card.un),
  });
}

/** Returns every label once, without blank ones. */
function parseLabels(value: unknown): string[] {
  return [...new Set(asList(value).flatMap((entry) => (asNonEmptyText(entry) && asLabel(entry)) || []))];
}
