import type { RawDb } from '@/platform/sql';
import { toMemoryDatabaseName } from '@/platform/sql-database-names';
import { deleteSharedDatabase, openSharedDatabase } from '@/platform/sql-in-worker';

/** All tabs share these databases. */
export const openPersistedMemoryDb = (name: string): Promise<RawDb> =>
  openSharedDatabase(toMemoryDatabaseName(name));

export const deletePersistedMemoryDb = (name: string): Promise<void> =>
  deleteSharedDatabase(toMemoryDatabaseName(name));
