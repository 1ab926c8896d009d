import type { Space } from '@/model/types/spaces';
import { getLocalDb } from './local-db';
import { flag, insertRows, LISTED, takeIncoming, takeKnown } from './rows';
import type { LocalSpaceRecord } from './types';

type StoredSpace = Omit<LocalSpaceRecord, 'isLegacy' | 'muted'> & { isLegacy: number; muted: number };

const COLUMNS = [
  'id',
  'createdAt',
  'nameCiphertext',
  'descriptionCiphertext',
  'nameCryptoFormat',
  'avatarRef',
  'isLegacy',
  'myRole',
  'memberCount',
  'groupCount',
  'sortOrder',
  'muted',
  'mutedUntil',
  'dndDays',
  'dndFromMinutes',
  'dndToMinutes',
  'dndTimezone',
  'decryptedName',
];
const REPLACED = COLUMNS.slice(2, -1);

/** In the server's order. */
export async function listLocalSpaces(): Promise<LocalSpaceRecord[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<StoredSpace>('SELECT * FROM local_spaces ORDER BY sortOrder');
  return rows.map((row) => ({ ...row, isLegacy: row.isLegacy === 1, muted: row.muted === 1 }));
}

/** A space without a name in `names` keeps the one it had. */
export async function upsertLocalSpaces(
  spaces: Space[],
  names: Readonly<Record<string, string>> = {},
): Promise<void> {
  if (spaces.length === 0) return;
  const rows = spaces.map((space, index) => [
    space.id,
    space.createdAt,
    space.nameCiphertext,
    space.descriptionCiphertext ?? null,
    space.nameCryptoFormat,
    space.avatarRef,
    flag(space.isLegacy),
    space.myRole,
    space.memberCount,
    space.groupCount,
    index,
    flag(space.muted),
    space.mutedUntil ?? null,
    space.dndDays ?? null,
    space.dndFromMinutes ?? null,
    space.dndToMinutes ?? null,
    space.dndTimezone ?? null,
    names[space.id] ?? null,
  ]);
  const ending = `ON CONFLICT(id) DO UPDATE SET ${takeIncoming(REPLACED)}, ${takeKnown(['decryptedName'])}`;
  await insertRows(await getLocalDb(), 'local_spaces', COLUMNS, rows, ending);
}

export async function deleteLocalSpacesNotIn(ids: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.run(`DELETE FROM local_spaces WHERE id NOT IN ${LISTED}`, [JSON.stringify(ids)]);
}
