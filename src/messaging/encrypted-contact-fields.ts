import { setContactAlias, setContactNote, setContactPhoto } from '@/api/contacts-api';
import { createSignInCheck } from '@/core/account-scope';
import type { AccountKey } from '@/crypto/account-key';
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
  listDecryptedAliases,
  listDecryptedNotes,
  listDecryptedPhotos,
  listLegacyContactPhotos,
  upsertContactAliasCache,
  upsertContactNoteCache,
  upsertContactPhotoCache,
} from '@/storage/contacts';

/*
 * The alias, note and photo that the user gave a contact. The server stores them encrypted, each with a
 * version; the device stores the decrypted value with the version it was decrypted from.
 */

interface CachedValue {
  value: string | null;
  version: number;
}

interface EncryptedValue {
  ciphertext: string | null;
  version: number;
}

export interface EncryptedContactField {
  getEncrypted(contact: Contact): EncryptedValue;
  toContactFields(encrypted: EncryptedValue, value: string | null): Partial<Contact>;
  encrypt(contactId: string, version: number, value: string): Promise<string>;
  decrypt(contactId: string, ciphertext: string): Promise<string | null>;
  send(contactId: string, ciphertext: string | null): Promise<EncryptedValue>;
  /** The values of all contacts, by contact id. */
  readCache(): Promise<Map<string, CachedValue>>;
  writeCache(contactId: string, cached: CachedValue): Promise<unknown>;
  /** Values that apply if the server never had one: earlier versions stored photos on the device only. */
  readUnencrypted?(): Promise<Map<string, string | null>>;
}

export const aliasField: EncryptedContactField = {
  getEncrypted: (contact) => ({
    ciphertext: contact.aliasCiphertext ?? null,
    version: contact.aliasVersion ?? 0,
  }),
  toContactFields: ({ ciphertext, version }, value) => ({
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
  readCache: listDecryptedAliases,
  writeCache: (contactUserId, { value, version }) =>
    upsertContactAliasCache({ contactUserId, decryptedAlias: value, decryptedAliasVersion: version }),
};

export const noteField: EncryptedContactField = {
  getEncrypted: (contact) => ({
    ciphertext: contact.noteCiphertext ?? null,
    version: contact.noteVersion ?? 0,
  }),
  toContactFields: ({ ciphertext, version }, value) => ({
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
  readCache: listDecryptedNotes,
  writeCache: (contactUserId, { value, version }) =>
    upsertContactNoteCache({ contactUserId, decryptedNote: value, decryptedNoteVersion: version }),
};

export const photoField: EncryptedContactField = {
  getEncrypted: (contact) => ({
    ciphertext: contact.photoCiphertext ?? null,
    version: contact.photoVersion ?? 0,
  }),
  toContactFields: ({ ciphertext, version }, value) => ({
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
  readCache: listDecryptedPhotos,
  writeCache: (contactUserId, { value, version }) =>
    upsertContactPhotoCache({ contactUserId, decryptedPhoto: value, decryptedPhotoVersion: version }),
  readUnencrypted: listLegacyContactPhotos,
};

const FIELDS = [aliasField, noteField, photoField];

/**
 * Returns the contacts with their aliases, notes and photos decrypted. Reads the cached values for all
 * contacts at once. They belong to the `known` contacts, by id.
 */
export async function decryptContacts(
  contacts: Contact[],
  known: Readonly<Record<string, Contact>> = {},
): Promise<Contact[]> {
  const decrypters = await Promise.all(FIELDS.map((field) => createDecrypter(field, known)));
  return Promise.all(
    contacts.map(async (contact) => {
      const decryptedFields = await Promise.all(decrypters.map((decrypt) => decrypt(contact)));
      return Object.assign({ ...contact }, ...decryptedFields);
    }),
  );
}

async function createDecrypter(
  field: EncryptedContactField,
  known: Readonly<Record<string, Contact>>,
): Promise<(contact: Contact) => Promise<Partial<Contact>>> {
  const isSameSignIn = createSignInCheck();
  const [cache, unencrypted] = await Promise.all([field.readCache(), field.readUnencrypted?.()]);

  async function decryptValue(
    { id }: Contact,
    { ciphertext, version }: EncryptedValue,
  ): Promise<string | null> {
    const cached = cache.get(id);
    if (!ciphertext) {
      if (unencrypted && version === 0) return unencrypted.get(id) ?? null;
      // Removed, possibly on another device: the old value must not return when the next one cannot be
      // decrypted.
      if (cached?.value && isSameSignIn()) await field.writeCache(id, { value: null, version });
      return null;
    }
    // The versions of a contact that was removed and added again start over.
    const isKnown = known[id] && field.getEncrypted(known[id]).ciphertext === ciphertext;
    if (isKnown && cached?.version === version) return cached.value;
    const value = await field.decrypt(id, ciphertext);
    // The key may arrive later; until then the last readable value is better than none.
    if (value === null) {
      // Once the contact is known, only the version shows that this value is outdated.
      if (cached?.version === version && isSameSignIn())
        await field.writeCache(id, { ...cached, version: 0 });
      return cached?.value ?? null;
    }
    if (!isSameSignIn()) return null; // the next user has their own names
    await field.writeCache(id, { value, version });
    return value;
  }

  return async (contact) => {
    const encrypted = field.getEncrypted(contact);
    return field.toContactFields(encrypted, await decryptValue(contact, encrypted));
  };
}

export interface SendOptions {
  /** Rejects without the account key, instead of sending the value in the older format. */
  requireAccountKey?: boolean;
}

/** Sends the value, encrypted for the version number that the server will give it. */
export async function sendFieldValue(
  field: EncryptedContactField,
  contactId: string,
  contact: Contact | undefined,
  value: string | null,
  { requireAccountKey = false }: SendOptions = {},
): Promise<EncryptedValue> {
  const nextVersion = (contact ? field.getEncrypted(contact).version : 0) + 1;
  const ciphertext = value === null ? null : await field.encrypt(contactId, nextVersion, value);
  if (requireAccountKey && !parseSealedText(ciphertext)) throw new Error('the account key is missing');
  return field.send(contactId, ciphertext);
}

export async function deleteDecryptedFields(contactId: string): Promise<void> {
  await deleteContactAliasCache(contactId);
  await deleteContactNoteCache(contactId);
  await deleteContactPhotoCache(contactId);
}

/** Returns the value if it is still encrypted in the older format or with a former account key, else null. */
export async function getOutdatedValue(
  field: EncryptedContactField,
  contact: Contact,
  accountKey: AccountKey,
): Promise<string | null> {
  const { ciphertext } = field.getEncrypted(contact);
  if (!ciphertext || parseSealedText(ciphertext)?.kid === accountKey.kid) return null;
  return field.decrypt(contact.id, ciphertext);
}
