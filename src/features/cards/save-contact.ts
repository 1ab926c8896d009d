import type { ContactCard } from '@/model/contents/contact';
import { openNewAddressBookEntry } from '@/platform/address-book';
import { phoneBookErrorAlert } from './phone-book';

export async function saveContactToPhone(card: ContactCard): Promise<void> {
  const { name, phones, emails, organization: company } = card;
  await openNewAddressBookEntry({ name, phones, emails, company }).catch(phoneBookErrorAlert);
}
