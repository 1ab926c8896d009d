import type { Contact } from '@/model/types/people';
import type { SqlStep, SqlValue } from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import { writeBatch } from './db-queues';
import { CONTACT_FIELDS } from './fields';
import { getLocalDb } from './local-db';
import { createRowReader, createRowWriter, insertRows, JSON_LIST, overwriteColumns } from './rows';
import type { ContactAliasCache, ContactNoteCache, ContactPhotoCache, LocalContactRecord } from './types';

const log = createDevLogger('local-contacts');

const toContact = createRowReader(CONTACT_FIELDS);
export const createContactSteps: (contacts: Contact[]) => SqlStep[] = createRowWriter(
  'local_contacts',
  CONTACT_FIELDS,
);

export async function listLocalContacts(): Promise<LocalContactRecord[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<Record<string, unknown>>(
    "SELECT * FROM local_contacts ORDER BY COALESCE(NULLIF(username, ''), email) COLLATE NOCASE",
  );
  return rows.map(toContact);
}

/** Stores the contacts. One that cannot be stored does not affect the others. */
export async function upsertLocalContacts(contacts: Contact[]): Promise<void> {
  const db = await getLocalDb();
  const write = async (batch: Contact[]) => {
    for (const step of createContactSteps(batch)) await db.run(...step);
  };
  try {
    await write(contacts);
    return;
  } catch {
    // One of them is invalid: store them one by one.
  }
  for (const contact of contacts) {
    await write([contact]).catch((error) =>
      log('upsertLocalContacts: row failed', { id: contact.id, error: String(error) }),
    );
  }
}

/** Deletes all other contacts: the user removed them, here or on another device. */
export async function deleteLocalContactsNotIn(ids: string[]): Promise<void> {
  await deleteWhere(`id NOT IN ${JSON_LIST}`, JSON.stringify(ids));
}

export const deleteLocalContact = (id: string): Promise<void> => deleteWhere('id = ?', id);

async function deleteWhere(condition: string, value: string) {
  await writeBatch([
    [
      `INSERT OR IGNORE INTO local_removed_contacts SELECT id FROM local_contacts WHERE ${condition}`,
      [value],
    ],
    [`DELETE FROM local_contacts WHERE ${condition}`, [value]],
  ]);
}

/** Returns the ids of former contacts. */
export async function listRemovedContacts(): Promise<Set<string>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ userId: string }>(
    'SELECT userId FROM local_removed_contacts WHERE userId NOT IN (SELECT id FROM local_contacts)',
  );
  return new Set(rows.map(({ userId }) => userId));
}

export async function forgetRemovedContacts(ids: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.run(`DELETE FROM local_removed_contacts WHERE userId IN ${JSON_LIST}`, [JSON.stringify(ids)]);
}

// Decrypted values of a contact, with the version they were decrypted from

function createDecryptedCache<Row extends { contactUserId: string }>(
  table: string,
  textColumn: string,
  versionColumn: string,
) {
  return {
    async get(contactUserId: string): Promise<Row | null> {
      const db = await getLocalDb();
      return db.getFirst<Row>(`SELECT * FROM ${table} WHERE contactUserId = ?`, [contactUserId]);
    },
    /** By contact id. */
    async list(): Promise<Map<string, { value: string | null; version: number }>> {
      const db = await getLocalDb();
      const rows = await db.getAll<{ contactUserId: string; value: string | null; version: number }>(
        `SELECT contactUserId, ${textColumn} AS value, ${versionColumn} AS version FROM ${table}`,
      );
      return new Map(rows.map(({ contactUserId, ...decrypted }) => [contactUserId, decrypted]));
    },
    async upsert(row: Row): Promise<void> {
      const db = await getLocalDb();
      const values = row as unknown as Record<string, SqlValue>;
      await insertRows(
        db,
        table,
        ['contactUserId', textColumn, versionColumn],
        [[row.contactUserId, values[textColumn] ?? null, values[versionColumn] ?? 0]],
        `ON CONFLICT(contactUserId) DO UPDATE SET ${overwriteColumns([textColumn, versionColumn])}`,
      );
    },
    async delete(contactUserId: string): Promise<void> {
      const db = await getLocalDb();
      await db.run(`DELETE FROM ${table} WHERE contactUserId = ?`, [contactUserId]);
    },
  };
}

export const {
  get: getContactAliasCache,
  list: listDecryptedAliases,
  upsert: upsertContactAliasCache,
  delete: deleteContactAliasCache,
} = createDecryptedCache<ContactAliasCache>(
  'local_contact_aliases',
  'decryptedAlias',
  'decryptedAliasVersion',
);

export const {
  list: listDecryptedNotes,
  upsert: upsertContactNoteCache,
  delete: deleteContactNoteCache,
} = createDecryptedCache<ContactNoteCache>('local_contact_notes', 'decryptedNote', 'decryptedNoteVersion');

export const {
  list: listDecryptedPhotos,
  upsert: upsertContactPhotoCache,
  delete: deleteContactPhotoCache,
} = createDecryptedCache<ContactPhotoCache>(
  'local_contact_photos',
  'decryptedPhoto',
  'decryptedPhotoVersion',
);

// Photos from the phone book

export async function listContactDevicePhotos(): Promise<Record<string, string>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ contactUserId: string; photo: string }>(
    'SELECT contactUserId, photo FROM local_contact_device_photos',
  );
  return Object.fromEntries(rows.map(({ contactUserId, photo }) => [contactUserId, photo]));
}

export async function upsertContactDevicePhoto(contactUserId: string, photo: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('INSERT OR REPLACE INTO local_contact_device_photos (contactUserId, photo) VALUES (?, ?)', [
    contactUserId,
    photo,
  ]);
}

export async function deleteContactDevicePhoto(contactUserId: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_contact_device_photos WHERE contactUserId = ?', [contactUserId]);
}

export async function clearContactDevicePhotos(): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_contact_device_photos');
}

/** By contact id. Older versions stored a custom photo unencrypted, in one of two tables. */
export async function listLegacyContactPhotos(): Promise<Map<string, string | null>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ id: string; customPhotoUri: string | null }>(
    `SELECT id, customPhotoUri FROM local_contacts WHERE customPhotoUri IS NOT NULL
      UNION ALL SELECT contactUserId, customPhotoUri FROM local_contact_custom_photos`,
  );
  return new Map(rows.map(({ id, customPhotoUri }) => [id, customPhotoUri])); // the second table wins
}
