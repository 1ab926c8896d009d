import { startActivityAsync } from 'expo-intent-launcher';
import {
  type AddressBookEntry,
  type AddressBookPerson,
  ContactsPermissionDeniedError,
  ContactsUnavailableError,
  type NewAddressBookEntry,
} from './address-book-types';

export const canUsePhoneBook = true;

/** Loaded on demand, because it fails in a build without an address book. */
function loadContacts(): typeof import('expo-contacts') {
  try {
    return require('expo-contacts');
  } catch {
    throw new ContactsUnavailableError();
  }
}

let version = 0;
let hasChangeListener = false;

/** Returns a counter that changes whenever the address book does. */
export const getAddressBookVersion = () => version;

async function openAddressBook() {
  const contacts = loadContacts();
  const { granted } = await contacts.requestPermissionsAsync();
  if (!granted) throw new ContactsPermissionDeniedError();
  if (!hasChangeListener) {
    contacts.addContactsChangeListener(() => {
      version += 1;
    });
    hasChangeListener = true;
  }
  return contacts;
}

const isFilled = (text: string | null | undefined): text is string => Boolean(text);

/** Opens the system's contact picker. Returns null if the user cancels. */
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
    // A single date in an unusual format, as some apps write them, makes the package fail for all contacts.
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

/** The system's form accepts three values of each kind. */
const EXTRA_PREFIXES = ['', 'secondary_', 'tertiary_'];

const toExtras = (key: string, values: string[]) =>
  Object.fromEntries(
    values.slice(0, EXTRA_PREFIXES.length).map((value, index) => [EXTRA_PREFIXES[index] + key, value]),
  );

/** Opens the form for a new entry, which the user saves or discards. */
export async function openNewAddressBookEntry(entry: NewAddressBookEntry): Promise<void> {
  await startActivityAsync('android.intent.action.INSERT', {
    data: 'content://com.android.contacts/contacts',
    extra: {
      name: entry.name,
      ...toExtras('phone', entry.phones),
      ...toExtras('email', entry.emails),
      ...(entry.company && { company: entry.company }),
    },
  });
}
