/** As the person wrote it into the phone's address book. */
export interface AddressBookEntry {
  fullName: string | null;
  firstName: string | null;
  lastName: string | null;
  company: string | null;
  phones: string[];
  emails: string[];
}

export interface AddressBookPerson {
  name: string | null;
  phones: string[];
  /** The large photo, or else the small one. */
  photoUri: string | null;
  /** `month` counts from 0. */
  birthday: { day: number; month: number; year: number | null } | null;
}

/** What the form for a new entry begins with. */
export interface NewAddressBookEntry {
  name: string;
  phones: string[];
  emails: string[];
  company?: string | null;
}

export class ContactsUnavailableError extends Error {
  override name = 'ContactsUnavailableError';
  constructor() {
    super('this build has no address book');
  }
}

export class ContactsPermissionDeniedError extends Error {
  override name = 'ContactsPermissionDeniedError';
  constructor() {
    super('contacts permission was denied');
  }
}
