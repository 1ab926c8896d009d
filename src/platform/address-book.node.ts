import type { AddressBookEntry, AddressBookPerson, NewAddressBookEntry } from './address-book-types';

export const canUsePhoneBook = true;

/** What a test puts into the phone. */
export const addressBook: { people: AddressBookPerson[]; picked: AddressBookEntry | null } = {
  people: [],
  picked: null,
};

export const pickAddressBookEntry = async () => addressBook.picked;
export const readAddressBook = async () => addressBook.people;
export async function openNewAddressBookEntry(_entry: NewAddressBookEntry): Promise<void> {}
