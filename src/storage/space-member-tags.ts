import { writeBatch } from './db-queues';
import { getLocalDb } from './local-db';
import { insertSteps } from './rows';

const TABLE = 'local_space_member_tags';

/** The tags that people have in a whole space, as the server listed them last. */
export async function listLocalSpaceMemberTags(spaceId: string): Promise<Map<string, string | null>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ userId: string; tag: string | null }>(
    `SELECT userId, tag FROM ${TABLE} WHERE spaceId = ?`,
    [spaceId],
  );
  return new Map(rows.map(({ userId, tag }) => [userId, tag]));
}

/** Of all its members: who is not among them has left the space. */
export async function replaceLocalSpaceMemberTags(
  spaceId: string,
  tags: ReadonlyMap<string, string | null>,
): Promise<void> {
  const rows = [...tags].map(([userId, tag]) => [spaceId, userId, tag]);
  await writeBatch([
    [`DELETE FROM ${TABLE} WHERE spaceId = ?`, [spaceId]],
    ...insertSteps(TABLE, ['spaceId', 'userId', 'tag'], rows),
  ]);
}
