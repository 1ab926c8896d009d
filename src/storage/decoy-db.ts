/** The database that the decoy PIN opens: the decoy chats, and what the user does with them. */
import type { RawDb, SqlStep } from '@/platform/sql';

/** The prefix of all ids in the decoy chats. */
export const DECOY_ID_PREFIX = 'decoy-';

let getDecoySteps = (): SqlStep[] => [];

/** Called by the module that provides the decoy chats. */
export function setDecoyContent(createSteps: () => SqlStep[]) {
  getDecoySteps = createSteps;
}

/** Tables without chats or people in them. */
const UNGUARDED_TABLES = ['local_reaction_usage', 'local_ui_state'];

/**
 * Fills the database and then keeps real data out: a response for the real chats may arrive late, and the
 * code that writes it does not need to know which chats are displayed by now.
 */
export async function fillDecoyDb(db: RawDb): Promise<void> {
  await db.batch(getDecoySteps(), { transaction: true });
  // `owner` is the column to check: the chat id or, in tables without one, the first column.
  const tables = await db.getAll<{ name: string; owner: string }>(
    `SELECT tables.name, COALESCE(MAX(columns.name) FILTER (WHERE columns.name = 'conversationId'),
        MAX(columns.name) FILTER (WHERE columns.cid = 0)) AS owner
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%' GROUP BY tables.name`,
  );
  const triggers = tables
    .filter(({ name }) => !UNGUARDED_TABLES.includes(name))
    .map(
      ({ name, owner }) => `CREATE TRIGGER only_decoy_${name} BEFORE INSERT ON ${name}
        WHEN NEW.${owner} IS NULL OR NEW.${owner} NOT GLOB '${DECOY_ID_PREFIX}*'
        BEGIN SELECT RAISE(ABORT, 'only decoy chats can be stored here'); END;`,
    );
  await db.exec(triggers.join('\n'));
}
