import { parseAll } from '@/model/parsers/parser';
import { parseContact } from '@/model/parsers/people';
import type { Contact, PhoneBookEntry } from '@/model/types/people';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';

/** The whole phone book is sent in one request. */
const PHONE_BOOK_OPTIONS = { ...AUTH, timeoutMs: 60_000 };

export async function getContacts(): Promise<Contact[]> {
  const { contacts } = await apiClient.get<{ contacts: unknown }>('/contacts', AUTH);
  return parseAll(contacts, parseContact);
}

/** Returns whether a parent has to approve the contact first. */
export async function addContact(userId: string, imported = false): Promise<boolean> {
  const response = await apiClient.post<{ pendingParentalApproval?: boolean } | undefined>(
    apiPath`/contacts/${userId}`,
    imported ? { imported: true } : undefined,
    AUTH_IDEMPOTENT,
  );
  return response?.pendingParentalApproval === true;
}

export async function removeContact(userId: string): Promise<void> {
  await ensureDeleted(apiPath`/contacts/${userId}`, AUTH);
}

/** Removes contacts added by the phone book import; returns their number. */
export async function removeImportedContacts(): Promise<number> {
  return (await apiClient.delete<{ removed: number }>('/contacts/imported', AUTH)).removed;
}

export async function setContactAlias(
  userId: string,
  aliasCiphertext: string | null,
): Promise<{ aliasCiphertext: string | null; aliasVersion: number }> {
  return apiClient.patch(apiPath`/contacts/${userId}/alias`, { aliasCiphertext }, AUTH);
}

export async function setContactNote(
  userId: string,
  noteCiphertext: string | null,
): Promise<{ noteCiphertext: string | null; noteVersion: number }> {
  return apiClient.patch(apiPath`/contacts/${userId}/note`, { noteCiphertext }, AUTH);
}

export async function setContactPhoto(
  userId: string,
  photoCiphertext: string | null,
): Promise<{ photoCiphertext: string | null; photoVersion: number }> {
  return apiClient.patch(apiPath`/contacts/${userId}/photo`, { photoCiphertext }, AUTH);
}

export async function putPhoneBook(entries: PhoneBookEntry[]): Promise<void> {
  await apiClient.put('/contacts/phonebook', { entries }, PHONE_BOOK_OPTIONS);
}

/** The server ignores an empty list unless `allowEmpty` is set. */
export async function clearPhoneBook(): Promise<void> {
  await apiClient.put('/contacts/phonebook', { entries: [], allowEmpty: true }, PHONE_BOOK_OPTIONS);
}

export async function getPhoneBook(): Promise<PhoneBookEntry[]> {
  return (await apiClient.get<{ entries: PhoneBookEntry[] }>('/contacts/phonebook', PHONE_BOOK_OPTIONS))
    .entries;
}
