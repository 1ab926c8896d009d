import type { TaggedKind } from './kind';
import { asFilledText, asLabel, asList, asName, parseTagged, withoutAbsent } from './values';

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
  const name = asName(asFilledText(card?.n));
  if (!card || !name) return null;
  return withoutAbsent({
    name,
    firstName: asName(asFilledText(card.f)),
    lastName: asName(asFilledText(card.l)),
    phones: filledTexts(card.p),
    emails: filledTexts(card.e),
    organization: asName(asFilledText(card.o)),
    userId: asFilledText(card.u),
    username: asFilledText(card.un),
  });
}

function filledTexts(value: unknown): string[] {
  return [...new Set(asList(value).flatMap((entry) => (asFilledText(entry) && asLabel(entry)) || []))];
}
