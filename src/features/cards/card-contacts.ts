import { foldForSearch } from '@/model/graphemes';
import { resolveContactName } from '@/model/people';
import { phoneDigits } from '@/model/phone';
import { normalizeSearchQuery } from '@/model/search-query';
import type { Contact } from '@/model/types/people';

/** Recipient of the card: a chat, or a bot that requested a phone number. */
export type ContactPickerMode = 'attach' | 'bot';

const MIN_PHONE_QUERY_LENGTH = 3;

const getName = (contact: Contact) => resolveContactName(contact, contact.displayAlias);

/**
 * Returns the contacts that match the search, sorted by name. For a bot, omits those without a phone number
 * or with an unverified one.
 */
export function listPickableContacts(
  contacts: Contact[],
  mode: ContactPickerMode,
  search: string,
): Contact[] {
  const query = foldForSearch(normalizeSearchQuery(search));
  const digits = phoneDigits(query);
  const isMatch = (contact: Contact) => {
    if (contact.isBot) return false;
    if (mode === 'bot' && (!contact.phone || contact.phoneVerified === false)) return false;
    return (
      foldForSearch(getName(contact)).includes(query) ||
      foldForSearch(contact.username).includes(query) ||
      (digits.length >= MIN_PHONE_QUERY_LENGTH && phoneDigits(contact.phone ?? '').includes(digits))
    );
  };
  const { compare } = new Intl.Collator('ru');
  return contacts.filter(isMatch).sort((a, b) => compare(getName(a), getName(b)));
}
