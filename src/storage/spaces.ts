import type { Space } from '@/model/types/spaces';
import { SPACE_FIELDS } from './fields';
import { getLocalDb } from './local-db';
import { createRowReader, createRowWriter, JSON_LIST } from './rows';
import type { LocalSpaceRecord } from './types';

const toSpace = createRowReader(SPACE_FIELDS);
const createSpaceSteps = createRowWriter('local_spaces', SPACE_FIELDS);

/** In the server's order. */
export async function listLocalSpaces(): Promise<LocalSpaceRecord[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<Record<string, unknown>>('SELECT * FROM local_spaces ORDER BY sortOrder');
  return rows.map(toSpace);
}

/** A space that is missing from `names` keeps its stored name. */
export async function upsertLocalSpaces(
  spaces: Space[],
  names: Readonly<Record<string, string>> = {},
): Promise<void> {
  const db = await getLocalDb();
  const records = spaces.map((space, sortOrder) => ({ ...space, sortOrder, decryptedName: names[space.id] }));
  for (const step of createSpaceSteps(records)) await db.run(...step);
}

export async function deleteLocalSpacesNotIn(ids: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.run(`DELETE FROM local_spaces WHERE id NOT IN ${JSON_LIST}`, [JSON.stringify(ids)]);
}
