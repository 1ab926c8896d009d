import type { AddressBookEntry, AddressBookPerson, NewAddressBookEntry } from './address-book-types';

export const canUsePhoneBook = true;

/** The address book of a test. */
export const addressBook = {
  people: [] as AddressBookPerson[],
  picked: null as AddressBookEntry | null,
  version: 0,
};

export const pickAddressBookEntry = async () => addressBook.picked;
export const readAddressBook = async () => addressBook.people;
export const getAddressBookVersion = () => addressBook.version;
export async function openNewAddressBookEntry(_entry: NewAddressBookEntry): Promise<void> {}
