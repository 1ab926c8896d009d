import type { RawDb, SqlStep } from '@/platform/sql';

/** The database that the decoy PIN opens: the made-up chats, and what somebody does with them. */

/** So begins the id of everything that the made-up chats bring along. */
export const MADE_UP_ID = 'decoy-';

let content = (): SqlStep[] => [];

/** For the module that knows the made-up chats. */
export function setMadeUpContent(steps: () => SqlStep[]) {
  content = steps;
}

/** Tables without chats or people in them. */
const HABITS = ['local_reaction_usage', 'local_ui_state'];

/**
 * Once it is filled, nothing real gets in: an answer for the real chats may come late, and whoever writes it need not
 * know which ones are on show by now.
 */
export async function fillMadeUp(db: RawDb): Promise<void> {
  await db.batch(content(), { transaction: true });
  const tables = await db.getAll<{ name: string; owner: string }>(
    `SELECT tables.name, COALESCE(MAX(columns.name) FILTER (WHERE columns.name = 'conversationId'),
        MAX(columns.name) FILTER (WHERE columns.cid = 0)) AS owner
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%' GROUP BY tables.name`,
  );
  const guards = tables
    .filter(({ name }) => !HABITS.includes(name))
    .map(
      ({ name, owner }) => `CREATE TRIGGER only_made_up_${name} BEFORE INSERT ON ${name}
        WHEN NEW.${owner} IS NULL OR NEW.${owner} NOT GLOB '${MADE_UP_ID}*'
        BEGIN SELECT RAISE(ABORT, 'only made-up chats live here'); END;`,
    );
  await db.exec(guards.join('\n'));
}
