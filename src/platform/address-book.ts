import { startActivityAsync } from 'expo-intent-launcher';
import {
  type AddressBookEntry,
  type AddressBookPerson,
  ContactsPermissionDeniedError,
  ContactsUnavailableError,
  type NewAddressBookEntry,
} from './address-book-types';

export const canUsePhoneBook = true;

/** Loaded when it is needed: in a build without an address book this fails. */
function loadContacts(): typeof import('expo-contacts') {
  try {
    return require('expo-contacts');
  } catch {
    throw new ContactsUnavailableError();
  }
}

let changes = 0;
let isWatched = false;

/** Another number means that the address book has changed since. */
export const addressBookChanges = () => changes;

async function openAddressBook() {
  const contacts = loadContacts();
  const { granted } = await contacts.requestPermissionsAsync();
  if (!granted) throw new ContactsPermissionDeniedError();
  if (!isWatched) {
    contacts.addContactsChangeListener(() => {
      changes += 1;
    });
    isWatched = true;
  }
  return contacts;
}

const isFilled = (text: string | null | undefined): text is string => Boolean(text);

/** The system's own list, from which the person picks one. Null when he has changed his mind. */
export async function pickAddressBookEntry(): Promise<AddressBookEntry | null> {
  const { Contact, ContactField } = await openAddressBook();
  const picked = await Contact.presentPicker();
  if (!picked) return null;
  const entry = await picked.getDetails([
    ContactField.FULL_NAME,
    ContactField.GIVEN_NAME,
    ContactField.FAMILY_NAME,
    ContactField.COMPANY,
    ContactField.PHONES,
    ContactField.EMAILS,
  ]);
  return {
    fullName: entry.fullName,
    firstName: entry.givenName,
    lastName: entry.familyName,
    company: entry.company ?? null,
    phones: (entry.phones ?? []).map(({ number }) => number).filter(isFilled),
    emails: (entry.emails ?? []).map(({ address }) => address).filter(isFilled),
  };
}

export async function readAddressBook(): Promise<AddressBookPerson[]> {
  const { Contact, ContactField } = await openAddressBook();
  const fields = [
    ContactField.FULL_NAME,
    ContactField.PHONES,
    ContactField.IMAGE,
    ContactField.THUMBNAIL,
  ] as const;
  const entries = await Contact.getAllDetails([...fields, ContactField.DATES])
    // One date in a form of its own, as other apps write them, and the package reads none of the people.
    .catch(async () => (await Contact.getAllDetails([...fields])).map((entry) => ({ ...entry, dates: [] })));
  return entries.map(({ fullName, phones, image, thumbnail, dates }) => {
    const birthday = dates?.find(({ label }) => label === 'birthday')?.date;
    return {
      name: fullName,
      phones: (phones ?? []).map(({ number }) => number).filter(isFilled),
      photoUri: image || thumbnail || null,
      birthday:
        birthday?.day && birthday.month
          ? { day: birthday.day, month: birthday.month - 1, year: birthday.year ?? null }
          : null,
    };
  });
}

/** The system's form takes three of each. */
const PLACES = ['', 'secondary_', 'tertiary_'];

const inPlaces = (key: string, values: string[]) =>
  Object.fromEntries(values.slice(0, PLACES.length).map((value, index) => [PLACES[index] + key, value]));

/** Opens the form for a new entry, which the person saves or leaves. */
export async function openNewAddressBookEntry(entry: NewAddressBookEntry): Promise<void> {
  await startActivityAsync('android.intent.action.INSERT', {
    data: 'content://com.android.contacts/contacts',
    extra: {
      name: entry.name,
      ...inPlaces('phone', entry.phones),
      ...inPlaces('email', entry.emails),
      ...(entry.company && { company: entry.company }),
    },
  });
}
