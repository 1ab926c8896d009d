import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { backup, DatabaseSync, type StatementSync } from 'node:sqlite';
import { applyPragmas } from './sql-pragmas';
import { runSteps } from './sql-steps';
import type { BatchOptions, RawDb, SqlResults, SqlStep, SqlValue } from './sql-types';

export * from './sql-types';

/** One folder per process, so that test runs do not interfere with each other. */
export const databaseFolder =
  process.env.KESTRUP_TEST_DATABASES ?? mkdtempSync(path.join(tmpdir(), 'kestrup-'));
if (!process.env.KESTRUP_TEST_DATABASES) {
  process.on('exit', () => rmSync(databaseFolder, { recursive: true, force: true }));
}

class NodeDb implements RawDb {
  readonly handle: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();

  constructor(handle: DatabaseSync) {
    this.handle = handle;
  }

  private getStatement(sql: string) {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.handle.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }

  async exec(sql: string) {
    this.handle.exec(sql);
  }

  async run(sql: string, params: SqlValue[] = []) {
    return { changes: Number(this.getStatement(sql).run(...params).changes) };
  }

  async getFirst<T>(sql: string, params: SqlValue[] = []) {
    return (this.getStatement(sql).get(...params) as T | undefined) ?? null;
  }

  async getAll<T>(sql: string, params: SqlValue[] = []) {
    return this.getStatement(sql).all(...params) as T[];
  }

  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
    const runStatement = async (sql: string, params: SqlValue[] = []) => {
      const statement = this.getStatement(sql);
      if (statement.columns().length > 0) return { rows: statement.all(...params), changes: 0 };
      return { rows: [], changes: Number(statement.run(...params).changes) };
    };
    const withTransaction = (body: () => Promise<void>) => this.withTransaction(body);
    return runSteps<SqlResults<Rows>>({ runStatement, withTransaction }, steps, options);
  }

  private async withTransaction(body: () => Promise<void>) {
    this.handle.exec('BEGIN');
    try {
      await body();
      this.handle.exec('COMMIT');
    } catch (error) {
      if (this.handle.isTransaction) this.handle.exec('ROLLBACK'); // the engine may already have done it
      throw error;
    }
  }

  async serialize() {
    const file = path.join(databaseFolder, `image-${crypto.randomUUID()}`);
    this.handle.exec(`VACUUM INTO '${file}'`);
    const { readFileSync } = await import('node:fs');
    const image = new Uint8Array(readFileSync(file));
    rmSync(file);
    return image;
  }

  async close() {
    this.statements.clear();
    this.handle.close();
  }
}

export async function openDatabase(name: string): Promise<RawDb> {
  return applyPragmas(new NodeDb(new DatabaseSync(path.join(databaseFolder, name))));
}

export async function openMemoryDatabase(): Promise<RawDb> {
  return new NodeDb(new DatabaseSync(':memory:'));
}

export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  const { writeFileSync } = await import('node:fs');
  const file = path.join(databaseFolder, `opened-${crypto.randomUUID()}`);
  writeFileSync(file, image);
  return new NodeDb(new DatabaseSync(file));
}

/** Replaces the whole content of `to` with that of `from`. */
export async function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  const target = to as NodeDb;
  const location = target.handle.location();
  if (!location) throw new Error('a database can only be copied into one that is stored in a file');
  await backup((from as NodeDb).handle, location);
}

export async function deleteDatabase(name: string): Promise<void> {
  for (const suffix of ['', '-wal', '-shm'])
    rmSync(path.join(databaseFolder, name + suffix), { force: true });
}

/** Only browsers have tabs that share databases. */
export function onWriteInOtherTab(_listener: (tables: string[], name: string) => void): void {}
