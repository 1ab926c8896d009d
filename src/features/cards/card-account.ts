import { matchPhones } from '@/api/users-api';
import type { ContactCard } from '@/model/contents/contact';
import { isPlausiblePhone, normalizePhoneForMatch } from '@/model/phone';
import { useContactsStore } from '@/store/contacts-store';

/** The id of the card's person, who is known by his account or by one of his numbers. */
export async function findCardAccount({ userId, phones }: ContactCard): Promise<string | null> {
  if (userId) return userId;
  const wanted = phones.filter(isPlausiblePhone).map((phone) => normalizePhoneForMatch(phone)!);
  if (wanted.length === 0) return null;
  const people = (await matchPhones([...new Set(wanted)])).filter(({ profile }) => !profile.isBot);
  const placeOf = (phone: string) => wanted.indexOf(phone);
  people.sort((a, b) => placeOf(a.phoneNormalized) - placeOf(b.phoneNormalized));
  return people[0]?.profile.id ?? null;
}

/** The id of the card's person, who is a contact from now on; null when nobody was found. */
export async function addCardToAppContacts(card: ContactCard): Promise<string | null> {
  const userId = await findCardAccount(card);
  const { isContact, add } = useContactsStore.getState();
  if (userId && !isContact(userId)) await add(userId);
  return userId;
}
