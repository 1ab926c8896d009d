import type { RawDb } from '@/platform/sql';
import { toMemoryDatabaseName } from '@/platform/sql-database-names';
import { deleteShared, openShared } from '@/platform/sql-in-worker';

/** All tabs share these databases. */
export const openPersistedMemoryDb = (name: string): Promise<RawDb> => openShared(toMemoryDatabaseName(name));

export const deletePersistedMemoryDb = (name: string): Promise<void> =>
  deleteShared(toMemoryDatabaseName(name));
