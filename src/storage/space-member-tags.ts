import { writeBatch } from './db-queues';
import { getLocalDb } from './local-db';
import { createInsertSteps } from './rows';

const TABLE = 'local_space_member_tags';

/** Returns the tags of the members of a space, as last listed by the server. */
export async function listLocalSpaceMemberTags(spaceId: string): Promise<Map<string, string | null>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ userId: string; tag: string | null }>(
    `SELECT userId, tag FROM ${TABLE} WHERE spaceId = ?`,
    [spaceId],
  );
  return new Map(rows.map(({ userId, tag }) => [userId, tag]));
}

/** `tags` must contain all members: anyone missing has left the space. */
export async function replaceLocalSpaceMemberTags(
  spaceId: string,
  tags: ReadonlyMap<string, string | null>,
): Promise<void> {
  const rows = [...tags].map(([userId, tag]) => [spaceId, userId, tag]);
  await writeBatch([
    [`DELETE FROM ${TABLE} WHERE spaceId = ?`, [spaceId]],
    ...createInsertSteps(TABLE, ['spaceId', 'userId', 'tag'], rows),
  ]);
}
