import { ContactsUnavailableError } from './address-book-types';

/** Browsers have no address book. */
export const canUsePhoneBook = false;

async function throwUnavailable(): Promise<never> {
  throw new ContactsUnavailableError();
}

export const pickAddressBookEntry = throwUnavailable;
export const readAddressBook = throwUnavailable;
export const getAddressBookVersion = () => 0;
