import { ContactsUnavailableError } from './address-book-types';

/** Browsers have no address book. */
export const canUsePhoneBook = false;

async function refuse(): Promise<never> {
  throw new ContactsUnavailableError();
}

export const pickAddressBookEntry = refuse;
export const readAddressBook = refuse;
export const getAddressBookVersion = () => 0;
