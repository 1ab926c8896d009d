import { getPhoneBook } from '@/api/contacts-api';
import { matchPhones } from '@/api/users-api';
import { rejectIfAccountChanged } from '@/core/current-account';
import { formatBirthdayFromParts } from '@/model/times';
import { decryptPhoneBookName } from './encrypted-phone-book';
import { distinct, readDeviceContactGroups } from './groups';

/** A person in the address book who does not use this service yet. */
export interface DeviceContactEntry {
  /** The first number, with a suffix if an earlier entry has the same one. Identifies the row. */
  key: string;
  name: string;
  photoUri: string | null;
  /** With a leading "+". */
  phone: string;
  birthdayText: string | null;
}

async function findRegisteredPhones(phones: string[]): Promise<ReadonlySet<string>> {
  const matches = phones.length > 0 ? await matchPhones(distinct(phones)) : [];
  return new Set(matches.map(({ phoneNormalized }) => phoneNormalized));
}

export async function getUnregisteredDeviceContacts(): Promise<DeviceContactEntry[]> {
  const groups = await readDeviceContactGroups();
  const registeredPhones = await findRegisteredPhones(groups.flatMap(({ phones }) => phones));
  const keys = new Set<string>();
  const createKey = (phone: string) => {
    let key = phone;
    while (keys.has(key)) key += "'";
    keys.add(key);
    return key;
  };
  return groups
    .filter(({ phones }) => !phones.some((phone) => registeredPhones.has(phone)))
    .map(({ name, phones, photoUri, birthday }) => ({
      key: createKey(phones[0]!),
      name,
      photoUri,
      phone: `+${phones[0]}`,
      birthdayText: birthday && formatBirthdayFromParts(birthday.day, birthday.month, birthday.year),
    }));
}

/** Uses the copy that another device has stored on the server. */
export async function getUnregisteredFromServerPhoneBook(): Promise<DeviceContactEntry[]> {
  const entries = await getPhoneBook();
  const registeredPhones = await findRegisteredPhones(entries.map(({ phone }) => phone));
  const namedEntries: { phone: string; name: string }[] = [];
  for (const entry of entries) {
    const name = await rejectIfAccountChanged(decryptPhoneBookName(entry));
    if (name) namedEntries.push({ phone: entry.phone, name });
  }
  if (entries.length > 0 && namedEntries.length === 0)
    throw new Error('The key for the names is not available yet');
  // A person with two numbers is already registered if one of them is.
  const excludedNames = new Set(
    namedEntries.filter(({ phone }) => registeredPhones.has(phone)).map(({ name }) => name),
  );
  return namedEntries.flatMap(({ phone, name }) => {
    if (excludedNames.has(name)) return [];
    excludedNames.add(name); // lists a person with two numbers once
    return [{ key: phone, name, photoUri: null, phone: `+${phone}`, birthdayText: null }];
  });
}
