import { isDecoyMode } from '@/core/this-account';
import { normalizePhoneForMatch } from '@/model/phone';
import { readAddressBook } from '@/platform/address-book';
import { type AddressBookPerson, ContactsUnavailableError } from '@/platform/address-book-types';

/** One person of the device's address book. */
export interface DeviceContactGroup extends AddressBookPerson {
  name: string;
  /** As the server compares them; never empty. */
  phones: string[];
}

/** Those with a name and a usable number. */
export async function readDeviceContactGroups(): Promise<DeviceContactGroup[]> {
  if (isDecoyMode()) throw new ContactsUnavailableError();
  return (await readAddressBook()).flatMap((person) => {
    const name = person.name?.trim();
    const phones = distinct(person.phones.flatMap((phone) => normalizePhoneForMatch(phone) ?? []));
    return name && phones.length > 0 ? [{ ...person, name, phones }] : [];
  });
}

export const distinct = (texts: string[]) => [...new Set(texts)];
