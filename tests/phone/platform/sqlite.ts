import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';

type Values = Record<string, SQLInputValue>;

const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-phone-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

/** Replaces the native connection. Has the methods that the JavaScript part of `expo-sqlite` calls. */
class NativeDatabase {
  readonly db: DatabaseSync;

  constructor(databasePath: string, _options: object, image?: Uint8Array) {
    if (image) throw new Error('the simulated database cannot open images');
    this.db = new DatabaseSync(databasePath);
  }

  async initAsync() {}

  async closeAsync() {
    this.db.close();
  }

  async execAsync(sql: string) {
    this.db.exec(sql);
  }

  async prepareAsync(statement: NativeStatement, sql: string) {
    statement.prepared = this.db.prepare(sql);
    statement.prepared.setReturnArrays(true);
  }
}

class NativeStatement {
  prepared!: StatementSync;
  private rows: unknown[] = [];

  async runAsync({ db }: NativeDatabase, values: Values, blobs: Values, arePositional: boolean) {
    const allValues = { ...values, ...blobs };
    // Positional values have the keys 0, 1, 2 …, which objects keep in order.
    this.rows = arePositional ? this.prepared.all(...Object.values(allValues)) : this.prepared.all(allValues);
    const result = db.prepare('SELECT changes() AS changes, last_insert_rowid() AS lastInsertRowId').get();
    return { ...result, firstRowValues: this.rows.shift() ?? [] };
  }

  async stepAsync() {
    return this.rows.shift() ?? null;
  }

  async getAllAsync() {
    return this.rows.splice(0);
  }

  async getColumnNamesAsync() {
    return this.prepared.columns().map(({ name }) => name);
  }

  async resetAsync() {
    this.rows = [];
  }

  async finalizeAsync() {}
}

export const ExpoSQLite = {
  defaultDatabaseDirectory: folder,
  bundledExtensions: {},
  NativeDatabase,
  NativeStatement,
  NativeSession: class {},
  async ensureDatabasePathExistsAsync(databasePath: string) {
    if (databasePath !== ':memory:') mkdirSync(path.dirname(databasePath), { recursive: true });
  },
  async deleteDatabaseAsync(databasePath: string) {
    for (const ending of ['', '-wal', '-shm']) rmSync(databasePath + ending, { force: true });
  },
};
