/** The SQL package's engine for browsers. It runs in the thread that loads it. */
import { createKeyedQueue } from '@/tools/keyed-queue';
import * as SQLite from '../../node_modules/expo-sqlite/web/wa-sqlite/sqlite-api';
import loadModule from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite';
import engineFile from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm';
import type { BatchEngine, StatementResult } from './sql-raw-db';
import { StatementCache } from './sql-statement-cache';
import { type BatchOptions, checkPrecondition, type SqlStep, type SqlValue } from './sql-types';

const MAX_INT32 = 2 ** 31 - 1;

/** Returns a function that calls `start` only once, and again only after a failure. */
function startOnce<T>(start: () => Promise<T>): () => Promise<T> {
  let started: Promise<T> | null = null;
  return () => {
    started ??= start().catch((error) => {
      started = null;
      throw error;
    });
    return started;
  };
}

export const loadEngine = startOnce(async () => {
  const module = await loadModule({ locateFile: () => engineFile });
  const sqlite = SQLite.Factory(module);
  const open = sqlite.open_v2;
  const runInQueue = createKeyedQueue();
  // If two databases were opened at the same time, it would return one of them for both.
  sqlite.open_v2 = (name) => runInQueue('open', () => open(name));
  return { module, sqlite };
});

/** Returns a function that loads the engine once, with the file system in which it looks for databases. */
export const createEngineLoader = <Files extends object>(createFiles: (module: object) => Promise<Files>) =>
  startOnce(async () => {
    const { module, sqlite } = await loadEngine();
    const files = await createFiles(module);
    sqlite.vfs_register(files, true);
    return { sqlite, files };
  });

const MAIN_SCHEMA = new TextEncoder().encode('main\0');
/** The engine frees the image when the database is closed, and enlarges it when the database grows. */
const DESERIALIZE_FLAGS = 3;

/**
 * Loads the image into an open in-memory database. The package's own `deserialize` passes each 64-bit size as
 * one number instead of two halves, and the engine then writes past its memory.
 */
export async function restoreDatabaseImage(database: number, image: Uint8Array): Promise<void> {
  const { module } = await loadEngine();
  const allocate = (bytes: Uint8Array) => {
    const pointer = module._sqlite3_malloc(bytes.length);
    if (!pointer) throw new Error('not enough memory for the database');
    module.HEAPU8.set(bytes, pointer);
    return pointer;
  };
  const size = image.length;
  const schema = allocate(MAIN_SCHEMA);
  try {
    const sizes = [size, 0, size, 0] as const;
    const code = module._sqlite3_deserialize(database, schema, allocate(image), ...sizes, DESERIALIZE_FLAGS);
    if (code !== 0) throw new Error(`the database image was rejected, error code ${code}`);
  } finally {
    module._sqlite3_free(schema);
  }
}

export class EngineDb implements BatchEngine {
  readonly pointer: number;
  private readonly sqlite: SQLite.Engine;
  private readonly idleStatements = new StatementCache<number>();

  constructor(sqlite: SQLite.Engine, pointer: number) {
    this.sqlite = sqlite;
    this.pointer = pointer;
  }

  async exec(sql: string) {
    await this.sqlite.exec(this.pointer, sql);
  }

  /** `getExtraSteps` returns what is written in the same transaction, based on the results of the steps. */
  async runBatch(
    steps: SqlStep[],
    { transaction, seen: preconditions = [] }: BatchOptions = {},
    getExtraSteps?: (results: StatementResult[]) => SqlStep[],
  ): Promise<StatementResult[]> {
    // A single statement is atomic.
    const isAtomic = steps.length + preconditions.length === 1 && !getExtraSteps;
    if (!transaction || isAtomic) return this.runEach(steps);
    await this.runBatch([['BEGIN']]);
    try {
      for (const [query, values] of preconditions) checkPrecondition((await this.run(...query)).rows, values);
      const results = await this.runEach(steps);
      await this.runBatch([...(getExtraSteps?.(results) ?? []), ['COMMIT']]);
      return results;
    } catch (error) {
      // After some errors, the engine has already done it.
      await this.runBatch([['ROLLBACK']]).catch(() => {});
      throw error;
    }
  }

  async serialize() {
    const image = this.sqlite.serialize(this.pointer, 'main');
    if (!image) throw new Error('the database could not be serialized');
    return image;
  }

  async close() {
    for (const statement of this.idleStatements.takeAll()) await this.sqlite.finalize(statement);
    await this.sqlite.close(this.pointer);
  }

  private async runEach(steps: SqlStep[]): Promise<StatementResult[]> {
    const results: StatementResult[] = [];
    for (const step of steps) results.push(await this.run(...step));
    return results;
  }

  private async run(sql: string, params: SqlValue[] = []): Promise<StatementResult> {
    const { sqlite } = this;
    const statement = this.idleStatements.take(sql) ?? (await this.prepare(sql));
    try {
      for (const [index, value] of params.entries()) {
        const isLong = typeof value === 'number' && Number.isInteger(value) && Math.abs(value) > MAX_INT32;
        sqlite.bind(statement, index + 1, isLong ? BigInt(value) : value);
      }
      const rows: SqlValue[][] = [];
      while ((await sqlite.step(statement)) === SQLite.SQLITE_ROW) rows.push(this.readRow(statement));
      const columns = rows.length > 0 ? sqlite.column_names(statement) : [];
      const changes = sqlite.changes(this.pointer);
      await sqlite.reset(statement);
      sqlite.clear_bindings(statement);
      const evicted = this.idleStatements.putBack(sql, statement);
      if (evicted) await sqlite.finalize(evicted);
      return { columns, rows, changes };
    } catch (error) {
      await sqlite.finalize(statement);
      throw error;
    }
  }

  private async prepare(sql: string): Promise<number> {
    for await (const statement of this.sqlite.statements(this.pointer, sql, { unscoped: true }))
      return statement;
    throw new Error('the SQL contains no statement');
  }

  private readRow(statement: number): SqlValue[] {
    return Array.from({ length: this.sqlite.column_count(statement) }, (_, column) =>
      this.readValue(statement, column),
    );
  }

  private readValue(statement: number, column: number): SqlValue {
    const { sqlite } = this;
    switch (sqlite.column_type(statement, column)) {
      case SQLite.SQLITE_INTEGER:
        return Number(sqlite.column_int_safe(statement, column));
      case SQLite.SQLITE_FLOAT:
        return sqlite.column_double(statement, column);
      case SQLite.SQLITE_TEXT:
        return sqlite.column_text(statement, column);
      case SQLite.SQLITE_BLOB:
        return sqlite.column_blob(statement, column).slice(); // the engine continues to use that memory
      default:
        return null;
    }
  }
}
