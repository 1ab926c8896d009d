import {
  backupDatabaseAsync,
  deleteDatabaseAsync,
  deserializeDatabaseAsync,
  openDatabaseAsync,
  type SQLiteDatabase,
  type SQLiteExecuteAsyncResult,
  type SQLiteStatement,
} from 'expo-sqlite';
import { applyPragmas } from './sql-pragmas';
import { StatementCache } from './sql-statement-cache';
import { runSteps } from './sql-steps';
import type { BatchOptions, RawDb, SqlResults, SqlStep, SqlValue } from './sql-types';

export * from './sql-types';

class ExpoDb implements RawDb {
  readonly handle: SQLiteDatabase;
  private readonly idleStatements = new StatementCache<SQLiteStatement>();

  constructor(handle: SQLiteDatabase) {
    this.handle = handle;
  }

  exec(sql: string) {
    return this.handle.execAsync(sql);
  }

  async run(sql: string, params?: SqlValue[]) {
    return this.execute(sql, params, async ({ changes }) => ({ changes }));
  }

  async getFirst<T>(sql: string, params?: SqlValue[]) {
    // A statement that was read to its end holds no lock.
    return (await this.getAll<T>(sql, params))[0] ?? null;
  }

  getAll<T>(sql: string, params?: SqlValue[]) {
    return this.execute<T, T[]>(sql, params, (result) => result.getAllAsync());
  }

  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
    const runStatement = (sql: string, params?: SqlValue[]) =>
      this.execute(sql, params, async (result) => ({
        rows: await result.getAllAsync(),
        changes: result.changes,
      }));
    const withTransaction = (body: () => Promise<void>) => this.handle.withTransactionAsync(body);
    return runSteps<SqlResults<Rows>>({ runStatement, withTransaction }, steps, options);
  }

  /** Reuses prepared statements: preparing and finalizing one each cost as much as running it. */
  private async execute<T, Result>(
    sql: string,
    params: SqlValue[] = [],
    readResult: (result: SQLiteExecuteAsyncResult<T>) => Promise<Result>,
  ): Promise<Result> {
    const statement = this.idleStatements.take(sql) ?? (await this.handle.prepareAsync(sql));
    try {
      const value = await readResult(await statement.executeAsync<T>(params));
      await this.idleStatements.putBack(sql, statement)?.finalizeAsync();
      return value;
    } catch (error) {
      await statement.finalizeAsync().catch(() => {}); // it repeats the error of the execution
      throw error;
    }
  }

  serialize() {
    return this.handle.serializeAsync();
  }

  close() {
    return this.handle.closeAsync();
  }
}

export async function openDatabase(name: string): Promise<RawDb> {
  return applyPragmas(new ExpoDb(await openDatabaseAsync(name, { useNewConnection: true })));
}

export async function openMemoryDatabase(): Promise<RawDb> {
  return new ExpoDb(await openDatabaseAsync(':memory:', { useNewConnection: true }));
}

/** Opens the image as an in-memory database. The image itself is not changed. */
export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  return new ExpoDb(await deserializeDatabaseAsync(image));
}

/** Replaces the whole content of `to` with that of `from`. */
export function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  return backupDatabaseAsync({
    sourceDatabase: (from as ExpoDb).handle,
    destDatabase: (to as ExpoDb).handle,
  });
}

export function deleteDatabase(name: string): Promise<void> {
  return deleteDatabaseAsync(name);
}

/** Only browsers have tabs that share databases. */
export function onWriteInOtherTab(_listener: (tables: string[], name: string) => void): void {}
