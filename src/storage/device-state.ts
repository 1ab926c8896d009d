import { perAccount } from '@/core/account-store';
import { getAccountDb } from './local-db';
import { insertRows, overwriteColumns } from './rows';

/** The registration of this device with the server for the signed-in account. */
export interface LocalDeviceState {
  deviceId: string;
  /** Base64 */
  identityPublicKey: string;
  registeredAt: string;
  lastPrekeyUploadAt: string | null;
  lastPrekeyCount: number | null;
}

const FIELDS = [
  'deviceId',
  'identityPublicKey',
  'registeredAt',
  'lastPrekeyUploadAt',
  'lastPrekeyCount',
] as const;

/** Cached after the first read: every message that is sent needs the device id. */
const accountCache = perAccount(() => ({ state: null as LocalDeviceState | null }));

async function writeAndInvalidate(write: () => Promise<unknown>): Promise<void> {
  const cache = accountCache();
  await write();
  cache.state = null;
}

/** Returns null if the device is not registered. */
export async function getLocalDeviceState(): Promise<LocalDeviceState | null> {
  const cache = accountCache();
  cache.state ??= await readDeviceState();
  return cache.state;
}

async function readDeviceState(): Promise<LocalDeviceState | null> {
  const db = await getAccountDb();
  const state = await db.getFirst<LocalDeviceState>(
    `SELECT ${FIELDS.join(', ')} FROM local_device_state WHERE id = 1`,
  );
  return state?.deviceId ? state : null;
}

export async function saveLocalDeviceState(state: LocalDeviceState): Promise<void> {
  const values = [1, ...FIELDS.map((field) => state[field])];
  const conflictClause = `ON CONFLICT(id) DO UPDATE SET ${overwriteColumns(FIELDS)}`;
  await writeAndInvalidate(async () =>
    insertRows(await getAccountDb(), 'local_device_state', ['id', ...FIELDS], [values], conflictClause),
  );
}

export async function clearLocalDeviceState(): Promise<void> {
  await writeAndInvalidate(async () =>
    (await getAccountDb()).run('DELETE FROM local_device_state WHERE id = 1'),
  );
}

export async function updatePrekeyUploadState(uploadedAt: string, addedCount: number): Promise<void> {
  const statement = 'UPDATE local_device_state SET lastPrekeyUploadAt = ?, lastPrekeyCount = ? WHERE id = 1';
  await writeAndInvalidate(async () => (await getAccountDb()).run(statement, [uploadedAt, addedCount]));
}
