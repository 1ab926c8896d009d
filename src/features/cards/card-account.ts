import { matchPhones } from '@/api/users-api';
import type { ContactCard } from '@/model/contents/contact';
import { isPlausiblePhone, normalizePhoneForMatch } from '@/model/phone';
import { useContactsStore } from '@/store/contacts-store';

/** Returns the user id behind a card, looked up by phone number if the card has none. */
export async function findCardAccount({ userId, phones }: ContactCard): Promise<string | null> {
  if (userId) return userId;
  const normalizedPhones = phones.filter(isPlausiblePhone).map((phone) => normalizePhoneForMatch(phone)!);
  if (normalizedPhones.length === 0) return null;
  const people = (await matchPhones([...new Set(normalizedPhones)])).filter(({ profile }) => !profile.isBot);
  const getPhoneIndex = (phone: string) => normalizedPhones.indexOf(phone);
  people.sort((a, b) => getPhoneIndex(a.phoneNormalized) - getPhoneIndex(b.phoneNormalized));
  return people[0]?.profile.id ?? null;
}

/** Adds the person on a card to the contacts. Returns their user id, or null if they have no account. */
export async function addCardToAppContacts(card: ContactCard): Promise<string | null> {
  const userId = await findCardAccount(card);
  const { isContact, add } = useContactsStore.getState();
  if (userId && !isContact(userId)) await add(userId);
  return userId;
}
