import { setContactAlias, setContactNote, setContactPhoto } from '@/api/contacts-api';
import { signInWatch } from '@/core/account-scope';
import { parseSealedText } from '@/crypto/envelopes';
import {
  decryptContactAlias,
  decryptContactNote,
  decryptContactPhoto,
  encryptContactAlias,
  encryptContactNote,
  encryptContactPhoto,
} from '@/crypto/metadata';
import type { Contact } from '@/model/types/people';
import {
  deleteContactAliasCache,
  deleteContactNoteCache,
  deleteContactPhotoCache,
  getContactAliasCache,
  getContactNoteCache,
  getContactPhotoCache,
  getLegacyContactCustomPhoto,
  upsertContactAliasCache,
  upsertContactNoteCache,
  upsertContactPhotoCache,
} from '@/storage/contacts';

/*
 * The alias, note and photo that the user gave a contact. The server keeps them sealed, each with
 * a version; the device keeps the opened value with the version it was opened from.
 */

interface Opened {
  value: string | null;
  version: number;
}

interface Sealed {
  ciphertext: string | null;
  version: number;
}

interface ContactSecret {
  sealedIn(contact: Contact): Sealed;
  openedIn(contact: Contact): string | null;
  fields(sealed: Sealed, value: string | null): Partial<Contact>;
  encrypt(contactId: string, version: number, value: string): Promise<string>;
  decrypt(contactId: string, ciphertext: string): Promise<string | null>;
  send(contactId: string, ciphertext: string | null): Promise<Sealed>;
  readCache(contactId: string): Promise<Opened | null>;
  writeCache(contactId: string, opened: Opened): Promise<unknown>;
  /** What counts when the server has no value. */
  withoutSealed(contactId: string, cached: Opened | null, version: number): Promise<string | null>;
}

async function forgetOpened(
  secret: ContactSecret,
  contactId: string,
  cached: Opened | null,
  version: number,
): Promise<null> {
  // Removed on another device: the old value must not come back when the next one cannot be opened.
  if (cached?.value) await secret.writeCache(contactId, { value: null, version });
  return null;
}

export const aliasSecret: ContactSecret = {
  sealedIn: (contact) => ({
    ciphertext: contact.aliasCiphertext ?? null,
    version: contact.aliasVersion ?? 0,
  }),
  openedIn: (contact) => contact.displayAlias ?? null,
  fields: ({ ciphertext, version }, value) => ({
    aliasCiphertext: ciphertext,
    aliasVersion: version,
    displayAlias: value,
  }),
  encrypt: encryptContactAlias,
  decrypt: decryptContactAlias,
  async send(contactId, ciphertext) {
    const { aliasCiphertext, aliasVersion } = await setContactAlias(contactId, ciphertext);
    return { ciphertext: aliasCiphertext, version: aliasVersion };
  },
  async readCache(contactId) {
    const row = await getContactAliasCache(contactId);
    return row && { value: row.decryptedAlias, version: row.decryptedAliasVersion };
  },
  writeCache: (contactUserId, { value, version }) =>
    upsertContactAliasCache({ contactUserId, decryptedAlias: value, decryptedAliasVersion: version }),
  withoutSealed: (...place) => forgetOpened(aliasSecret, ...place),
};

export const noteSecret: ContactSecret = {
  sealedIn: (contact) => ({ ciphertext: contact.noteCiphertext ?? null, version: contact.noteVersion ?? 0 }),
  openedIn: (contact) => contact.displayNote ?? null,
  fields: ({ ciphertext, version }, value) => ({
    noteCiphertext: ciphertext,
    noteVersion: version,
    displayNote: value,
  }),
  encrypt: encryptContactNote,
  decrypt: decryptContactNote,
  async send(contactId, ciphertext) {
    const { noteCiphertext, noteVersion } = await setContactNote(contactId, ciphertext);
    return { ciphertext: noteCiphertext, version: noteVersion };
  },
  async readCache(contactId) {
    const row = await getContactNoteCache(contactId);
    return row && { value: row.decryptedNote, version: row.decryptedNoteVersion };
  },
  writeCache: (contactUserId, { value, version }) =>
    upsertContactNoteCache({ contactUserId, decryptedNote: value, decryptedNoteVersion: version }),
  withoutSealed: (...place) => forgetOpened(noteSecret, ...place),
};

export const photoSecret: ContactSecret = {
  sealedIn: (contact) => ({
    ciphertext: contact.photoCiphertext ?? null,
    version: contact.photoVersion ?? 0,
  }),
  openedIn: (contact) => contact.customPhotoUri ?? null,
  fields: ({ ciphertext, version }, value) => ({
    photoCiphertext: ciphertext,
    photoVersion: version,
    customPhotoUri: value,
  }),
  encrypt: encryptContactPhoto,
  decrypt: decryptContactPhoto,
  async send(contactId, ciphertext) {
    const { photoCiphertext, photoVersion } = await setContactPhoto(contactId, ciphertext);
    return { ciphertext: photoCiphertext, version: photoVersion };
  },
  async readCache(contactId) {
    const row = await getContactPhotoCache(contactId);
    return row && { value: row.decryptedPhoto, version: row.decryptedPhotoVersion };
  },
  writeCache: (contactUserId, { value, version }) =>
    upsertContactPhotoCache({ contactUserId, decryptedPhoto: value, decryptedPhotoVersion: version }),
  // Earlier versions kept the photo on the device only.
  withoutSealed: (contactId) => getLegacyContactCustomPhoto(contactId),
};

const SECRETS = [aliasSecret, noteSecret, photoSecret];

/** The contact with its alias, note and photo opened. */
export async function openContact(contact: Contact): Promise<Contact> {
  const fields = await Promise.all(
    SECRETS.map(async (secret) => secret.fields(secret.sealedIn(contact), await open(secret, contact))),
  );
  return Object.assign({ ...contact }, ...fields);
}

async function open(secret: ContactSecret, contact: Contact): Promise<string | null> {
  const { ciphertext, version } = secret.sealedIn(contact);
  const isSameSignIn = signInWatch();
  const cached = await secret.readCache(contact.id);
  if (!ciphertext) return secret.withoutSealed(contact.id, cached, version);
  if (cached?.version === version) return cached.value;
  const value = await secret.decrypt(contact.id, ciphertext);
  // The key may come later; until then the last readable value is better than none.
  if (value === null) return cached?.value ?? null;
  if (!isSameSignIn()) return null; // the next person has names of his own
  await secret.writeCache(contact.id, { value, version });
  return value;
}

/** Seals the value for the version that the server gives it, and sends it. */
export async function storeSecret(
  secret: ContactSecret,
  contactId: string,
  contact: Contact | undefined,
  value: string | null,
): Promise<Sealed> {
  const nextVersion = (contact ? secret.sealedIn(contact).version : 0) + 1;
  return secret.send(contactId, value === null ? null : await secret.encrypt(contactId, nextVersion, value));
}

export async function deleteOpenedSecrets(contactId: string): Promise<void> {
  await deleteContactAliasCache(contactId);
  await deleteContactNoteCache(contactId);
  await deleteContactPhotoCache(contactId);
}

/** The value when it is still sealed in the older form, else null. */
export function valueInOlderForm(secret: ContactSecret, contact: Contact): string | null {
  const { ciphertext } = secret.sealedIn(contact);
  return ciphertext && !parseSealedText(ciphertext) ? secret.openedIn(contact) : null;
}

export type { ContactSecret };
