import { putPhoneBook } from '@/api/contacts-api';
import { decryptContactAlias, encryptContactAlias } from '@/crypto/metadata';
import type { PhoneBookEntry } from '@/model/types/people';
import type { DeviceContactGroup } from './groups';

const ENCRYPTION_VERSION = 1;
const getEncryptionId = (phone: string) => `phonebook:${phone}`;

/** Maps each phone number to the first person in the address book who has it. */
export function firstByPhone(groups: DeviceContactGroup[]): Map<string, DeviceContactGroup> {
  const people = new Map<string, DeviceContactGroup>();
  for (const group of groups) {
    for (const phone of group.phones) if (!people.has(phone)) people.set(phone, group);
  }
  return people;
}

/** Stores a copy on the server for devices without the address book. The server cannot read the names. */
export async function syncPhoneBookToServer(groups: DeviceContactGroup[]): Promise<void> {
  const entries: PhoneBookEntry[] = [];
  for (const [phone, { name }] of firstByPhone(groups)) {
    entries.push({
      phone,
      nameCiphertext: await encryptContactAlias(getEncryptionId(phone), ENCRYPTION_VERSION, name),
    });
  }
  if (entries.length > 0) await putPhoneBook(entries);
}

export const decryptPhoneBookName = ({ phone, nameCiphertext }: PhoneBookEntry): Promise<string | null> =>
  decryptContactAlias(getEncryptionId(phone), nameCiphertext).catch(() => null);
