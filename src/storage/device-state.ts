import { getLocalDb } from './local-db';
import { insertRows, takeIncoming } from './rows';

/** This device as the server knows it for the signed-in account. */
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

/** Null for a device that is not registered. */
export async function getLocalDeviceState(): Promise<LocalDeviceState | null> {
  const db = await getLocalDb();
  const state = await db.getFirst<LocalDeviceState>(
    `SELECT ${FIELDS.join(', ')} FROM local_device_state WHERE id = 1`,
  );
  return state?.deviceId ? state : null;
}

export async function saveLocalDeviceState(state: LocalDeviceState): Promise<void> {
  const values = [1, ...FIELDS.map((field) => state[field])];
  const ending = `ON CONFLICT(id) DO UPDATE SET ${takeIncoming(FIELDS)}`;
  await insertRows(await getLocalDb(), 'local_device_state', ['id', ...FIELDS], [values], ending);
}

export async function clearLocalDeviceState(): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_device_state WHERE id = 1');
}

export async function updatePrekeyUploadState(uploadedAt: string, addedCount: number): Promise<void> {
  const db = await getLocalDb();
  await db.run('UPDATE local_device_state SET lastPrekeyUploadAt = ?, lastPrekeyCount = ? WHERE id = 1', [
    uploadedAt,
    addedCount,
  ]);
}
