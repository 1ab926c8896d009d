/** As entered in the phone's address book. */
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
  /** The large photo, or the thumbnail if there is none. */
  photoUri: string | null;
  /** `month` starts at 0. */
  birthday: { day: number; month: number; year: number | null } | null;
}

/** The initial values of the form for a new entry. */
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
