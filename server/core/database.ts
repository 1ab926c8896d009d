/**
 * The server's SQLite database. Calls are synchronous; statements are prepared once.
 *
 *   db.one<{ id: string }>('SELECT id FROM accounts WHERE email = ?', email)   // row or undefined
 *   db.all<Row>('SELECT …', a, b)
 *   db.run('UPDATE …', a, b).changes
 *   db.transaction(() => { … })   // all or nothing; may be nested
 *   await db.longTransaction(async () => { … })   // asynchronous, for writing the demo data
 *
 * Booleans are stored as 1 and 0, undefined as null. api/index.ts lists the tables.
 */
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { migrateSchema } from './schema-migration.ts';

export type SqlValue = string | number | bigint | Uint8Array | boolean | null | undefined;

export class Database {
  readonly #connection: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #wrapTransaction: <Result>(body: () => Result) => Result;
  #depth = 0;

  /** Without `file` the data is kept in memory. Every transaction runs inside `wrapTransaction`. */
  constructor(
    tables: string,
    file?: string,
    wrapTransaction: <Result>(body: () => Result) => Result = (body) => body(),
  ) {
    this.#wrapTransaction = wrapTransaction;
    // Another program may be using the file.
    this.#connection = new DatabaseSync(file ?? ':memory:', { timeout: 1000 });
    this.#connection.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON');
    migrateSchema(this.#connection, tables);
  }

  one<Row>(sql: string, ...values: SqlValue[]): Row | undefined {
    return this.#prepare(sql).get(...values.map(toSql)) as Row | undefined;
  }

  all<Row>(sql: string, ...values: SqlValue[]): Row[] {
    return this.#prepare(sql).all(...values.map(toSql)) as Row[];
  }

  run(sql: string, ...values: SqlValue[]): { changes: number; lastInsertRowid: number } {
    const result = this.#prepare(sql).run(...values.map(toSql));
    return { changes: Number(result.changes), lastInsertRowid: Number(result.lastInsertRowid) };
  }

  transaction<Result>(body: () => Result): Result {
    return this.#wrapTransaction(() => this.#runTransaction(body));
  }

  #runTransaction<Result>(body: () => Result): Result {
    const level = this.#begin();
    try {
      const result = body();
      if (result instanceof Promise) throw new Error('A transaction must be synchronous');
      this.#commit(level);
      return result;
    } catch (error) {
      this.#rollBack(level);
      throw error;
    }
  }

  /** Includes everything else that is written meanwhile, so use it only while no client uses the server. */
  async longTransaction(body: () => Promise<void>) {
    const level = this.#begin();
    try {
      await body();
      this.#commit(level);
    } catch (error) {
      this.#rollBack(level);
      throw error;
    }
  }

  #begin() {
    const level = this.#depth;
    this.#connection.exec(level === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT level${level}`);
    this.#depth = level + 1;
    return level;
  }

  #commit(level: number) {
    this.#connection.exec(level === 0 ? 'COMMIT' : `RELEASE level${level}`);
    this.#depth = level;
  }

  #rollBack(level: number) {
    this.#depth = level;
    // SQLite rolls back on its own when the disk is full.
    if (!this.#connection.isTransaction) return;
    this.#connection.exec(level === 0 ? 'ROLLBACK' : `ROLLBACK TO level${level}; RELEASE level${level}`);
  }

  /** Removes every row of every table. */
  clear() {
    const tables = this.all<{ name: string }>(
      "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
    );
    this.#connection.exec('PRAGMA foreign_keys = OFF');
    this.transaction(() => {
      for (const { name } of tables) this.#connection.exec(`DELETE FROM "${name}"`);
    });
    this.#connection.exec('PRAGMA foreign_keys = ON');
  }

  close() {
    this.#connection.close();
  }

  #prepare(sql: string) {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#connection.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

function toSql(value: SqlValue): SQLInputValue {
  if (value === undefined) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  return value;
}
