import type { RawDb } from './sql-types';

/** The last step of opening a file. What it holds may be no database at all. */
export async function withSettings<Db extends Pick<RawDb, 'exec' | 'close'>>(
  db: Db,
  further = '',
): Promise<Db> {
  try {
    await db.exec(
      `${further} PRAGMA journal_mode = WAL; PRAGMA busy_timeout = 5000; PRAGMA synchronous = NORMAL;`,
    );
    return db;
  } catch (error) {
    await db.close().catch(() => {});
    throw error;
  }
}
