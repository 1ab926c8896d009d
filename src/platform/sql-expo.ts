import {
  backupDatabaseAsync,
  deleteDatabaseAsync,
  deserializeDatabaseAsync,
  openDatabaseAsync,
  type SQLiteDatabase,
} from 'expo-sqlite';
import type { RawDb, SqlValue } from './sql-types';

/** What phone and browser share: the same engine behind the same asynchronous calls. */
class ExpoDb implements RawDb {
  readonly handle: SQLiteDatabase;

  constructor(handle: SQLiteDatabase) {
    this.handle = handle;
  }

  exec(sql: string) {
    return this.handle.execAsync(sql);
  }

  async run(sql: string, params: SqlValue[] = []) {
    const { changes } = await this.handle.runAsync(sql, params);
    return { changes };
  }

  getFirst<T>(sql: string, params: SqlValue[] = []) {
    return this.handle.getFirstAsync<T>(sql, params);
  }

  getAll<T>(sql: string, params: SqlValue[] = []) {
    return this.handle.getAllAsync<T>(sql, params);
  }

  withTransaction(body: () => Promise<void>) {
    return this.handle.withTransactionAsync(body);
  }

  serialize() {
    return this.handle.serializeAsync();
  }

  close() {
    return this.handle.closeAsync();
  }
}

export async function openDatabase(name: string): Promise<RawDb> {
  return new ExpoDb(await openDatabaseAsync(name, { useNewConnection: true }));
}

export async function openMemoryDatabase(): Promise<RawDb> {
  return new ExpoDb(await openDatabaseAsync(':memory:', { useNewConnection: true }));
}

/** The opened database lives in memory; the image itself is not written to. */
export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  return new ExpoDb(await deserializeDatabaseAsync(image));
}

/** Replaces the whole content of `to` by that of `from`. */
export function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  return backupDatabaseAsync({
    sourceDatabase: (from as ExpoDb).handle,
    destDatabase: (to as ExpoDb).handle,
  });
}

export function deleteDatabase(name: string): Promise<void> {
  return deleteDatabaseAsync(name);
}
