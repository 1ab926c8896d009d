import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import * as SQLite from '../../node_modules/expo-sqlite/web/wa-sqlite/sqlite-api';
import loadEngine from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite';
import engineFile from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm';
import { runSteps } from './sql-steps';
import type { BatchOptions, RawDb, SqlAnswers, SqlStep, SqlValue } from './sql-types';

/**
 * Databases in the memory of the page. The engine's worker cannot open those either while another tab holds its files,
 * so here the engine runs without a worker and without files.
 */

const MAX_INT32 = 2 ** 31 - 1;

let engine: Promise<SQLite.Engine> | null = null;

function startEngine(): Promise<SQLite.Engine> {
  engine ??= (async () => {
    const module = await loadEngine({ locateFile: () => engineFile });
    const sqlite = SQLite.Factory(module);
    sqlite.vfs_register(await MemoryVFS.create('memory', module), true);
    return sqlite;
  })().catch((error) => {
    engine = null;
    throw error;
  });
  return engine;
}

class InPageDb implements RawDb {
  private readonly sqlite: SQLite.Engine;
  private readonly pointer: number;

  constructor(sqlite: SQLite.Engine, pointer: number) {
    this.sqlite = sqlite;
    this.pointer = pointer;
  }

  async exec(sql: string) {
    await this.sqlite.exec(this.pointer, sql);
  }

  async run(sql: string, params?: SqlValue[]) {
    await this.rows(sql, params);
    return { changes: this.sqlite.changes(this.pointer) };
  }

  async getFirst<T>(sql: string, params?: SqlValue[]) {
    return ((await this.rows(sql, params, 1))[0] as T | undefined) ?? null;
  }

  async getAll<T>(sql: string, params?: SqlValue[]) {
    return (await this.rows(sql, params)) as T[];
  }

  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
    const ask = async (sql: string, params?: SqlValue[]) => ({
      rows: await this.rows(sql, params),
      changes: this.sqlite.changes(this.pointer),
    });
    return runSteps<SqlAnswers<Rows>>(this, ask, steps, options);
  }

  async withTransaction(body: () => Promise<void>) {
    await this.exec('BEGIN');
    try {
      await body();
      await this.exec('COMMIT');
    } catch (error) {
      await this.exec('ROLLBACK').catch(() => {}); // after some errors the engine has done it already
      throw error;
    }
  }

  async serialize() {
    const image = this.sqlite.serialize(this.pointer, 'main');
    if (!image) throw new Error('the database could not be serialized');
    return image;
  }

  async close() {
    await this.sqlite.close(this.pointer);
  }

  private async rows(sql: string, params: SqlValue[] = [], limit = Number.POSITIVE_INFINITY) {
    const { sqlite } = this;
    const rows: Record<string, SqlValue>[] = [];
    for await (const statement of sqlite.statements(this.pointer, sql)) {
      for (const [index, value] of params.entries()) {
        const isLong = typeof value === 'number' && Number.isInteger(value) && Math.abs(value) > MAX_INT32;
        sqlite.bind(statement, index + 1, isLong ? BigInt(value) : value);
      }
      const columns = sqlite.column_names(statement);
      while (rows.length < limit && (await sqlite.step(statement)) === SQLite.SQLITE_ROW) {
        rows.push(Object.fromEntries(columns.map((name, index) => [name, this.value(statement, index)])));
      }
    }
    return rows;
  }

  private value(statement: number, column: number): SqlValue {
    const { sqlite } = this;
    switch (sqlite.column_type(statement, column)) {
      case SQLite.SQLITE_INTEGER:
        return Number(sqlite.column_int_safe(statement, column));
      case SQLite.SQLITE_FLOAT:
        return sqlite.column_double(statement, column);
      case SQLite.SQLITE_TEXT:
        return sqlite.column_text(statement, column);
      case SQLite.SQLITE_BLOB:
        return sqlite.column_blob(statement, column).slice(); // the engine goes on using that memory
      default:
        return null;
    }
  }
}

export async function openInPage(image?: Uint8Array): Promise<RawDb> {
  const sqlite = await startEngine();
  const pointer = await sqlite.open_v2(':memory:');
  if (image) sqlite.deserialize(pointer, 'main', image);
  return new InPageDb(sqlite, pointer);
}
