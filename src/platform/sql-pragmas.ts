import type { RawDb } from './sql-types';

/** Completes the opening of a file, which may turn out not to be a database at all. */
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
