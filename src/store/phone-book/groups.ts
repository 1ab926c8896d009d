import { isDecoyMode } from '@/core/current-account';
import { normalizePhoneForMatch } from '@/model/phone';
import { readAddressBook } from '@/platform/address-book';
import { type AddressBookPerson, ContactsUnavailableError } from '@/platform/address-book-types';

/** A person in the device's address book. */
export interface DeviceContactGroup extends AddressBookPerson {
  name: string;
  /** In the form that the server compares; never empty. */
  phones: string[];
}

/** Returns the people with a name and a usable number. */
export async function readDeviceContactGroups(): Promise<DeviceContactGroup[]> {
  if (isDecoyMode()) throw new ContactsUnavailableError();
  return (await readAddressBook()).flatMap((person) => {
    const name = person.name?.trim();
    const phones = distinct(person.phones.flatMap((phone) => normalizePhoneForMatch(phone) ?? []));
    return name && phones.length > 0 ? [{ ...person, name, phones }] : [];
  });
}

export const distinct = (texts: string[]) => [...new Set(texts)];
