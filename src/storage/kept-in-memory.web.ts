import type { RawDb } from '@/platform/sql';
import { deleteShared, openShared } from '@/platform/sql-in-worker';
import { inMemory } from '@/platform/sql-places';

/** All tabs share these databases. */
export const openKeptInMemory = (name: string): Promise<RawDb> => openShared(inMemory(name));

export const deleteKeptInMemory = (name: string): Promise<void> => deleteShared(inMemory(name));
