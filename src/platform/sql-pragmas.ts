import type { RawDb } from './sql-types';

/** Configures a database that has just been opened. Closes it on failure: the file may not be a database. */
export async function applyPragmas<Db extends Pick<RawDb, 'exec' | 'close'>>(
  db: Db,
  extraSql = '',
): Promise<Db> {
  try {
    await db.exec(
      `${extraSql} PRAGMA journal_mode = WAL; PRAGMA busy_timeout = 5000; PRAGMA synchronous = NORMAL;`,
    );
    return db;
  } catch (error) {
    await db.close().catch(() => {});
    throw error;
  }
}
