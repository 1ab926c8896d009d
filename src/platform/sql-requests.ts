import type { EngineDb } from './sql-engine';
import type { StatementResult } from './sql-raw-db';
import type { BatchOptions, SqlStep } from './sql-types';

/** Every call names its database, so that another tab that takes over can open it. */
export interface SqlCalls {
  /** Returns an id of this opening, for `remove`. */
  open(name: string): Promise<string>;
  exec(name: string, sql: string): Promise<void>;
  ask(name: string, steps: SqlStep[], options?: BatchOptions): Promise<StatementResult[]>;
  serialize(name: string): Promise<Uint8Array>;
  /** Replaces the whole content. */
  restore(name: string, image: Uint8Array): Promise<void>;
  /** Deletes a broken database, unless another tab has done so since `opening`. */
  remove(name: string, opening: string | undefined): Promise<void>;
  /** Resolves when an image contains everything that is only in memory. */
  save(name: string): Promise<void>;
}

export interface SqlRequest {
  call: keyof SqlCalls;
  args: unknown[];
}

/** Another tab, which repeats its request if the tab it was sent to is gone. */
export interface RequestingTab {
  tab: string;
  number: number;
  /** The number of its oldest request without a response. */
  oldest: number;
  isRepeated: boolean;
}

const DONE = 'writes_of_tabs';
/** Results are kept for tabs that repeat a request. Those from before yesterday are from closed tabs. */
const PREPARE = `CREATE TABLE IF NOT EXISTS ${DONE}
    (tab TEXT, number INTEGER, answer TEXT, day INTEGER DEFAULT (unixepoch() / 86400), PRIMARY KEY (tab, number));
  DELETE FROM ${DONE} WHERE day < unixepoch() / 86400 - 1`;

const isReading = ([sql]: SqlStep) => /^\s*(?:SELECT|PRAGMA)\b/i.test(sql);

export const isWriteRequest = ({ call, args }: SqlRequest) =>
  call === 'exec' || (call === 'ask' && !(args[1] as SqlStep[]).every(isReading));

type Databases = Pick<SqlCalls, 'open' | 'serialize' | 'restore' | 'remove'> & {
  get(name: string): Promise<EngineDb>;
};

/**
 * Executes one request at a time, whichever tab it comes from. A write for another tab is recorded in the
 * same transaction: if this tab is gone before the response has arrived, the next one knows that the write
 * was done.
 */
export function createSqlRequestHandler(databases: Databases) {
  let last: Promise<unknown> = Promise.resolve();
  const prepared = new WeakSet<EngineDb>();

  async function readDone(db: EngineDb, { tab, number }: RequestingTab): Promise<StatementResult[] | null> {
    const [done] = await db.ask([[`SELECT answer FROM ${DONE} WHERE tab = ? AND number = ?`, [tab, number]]]);
    return done?.rows[0] ? JSON.parse(String(done.rows[0][0])) : null;
  }

  const noteOf = ({ tab, number, oldest }: RequestingTab, found: StatementResult[]): SqlStep[] => [
    [`DELETE FROM ${DONE} WHERE tab = ? AND number < ?`, [tab, oldest]],
    [`INSERT INTO ${DONE} (tab, number, answer) VALUES (?, ?, ?)`, [tab, number, JSON.stringify(found)]],
  ];

  async function ask(db: EngineDb, asker: RequestingTab | null, steps: SqlStep[], options?: BatchOptions) {
    if (!asker || steps.every(isReading)) return db.ask(steps, options);
    if (!prepared.has(db)) await db.exec(PREPARE);
    prepared.add(db);
    const done = asker.isRepeated ? await readDone(db, asker) : null;
    return done ?? db.ask(steps, { ...options, transaction: true }, (found) => noteOf(asker, found));
  }

  async function perform({ call, args }: SqlRequest, asker: RequestingTab | null): Promise<unknown> {
    const [name, ...others] = args as [string, ...unknown[]];
    if (call === 'open' || call === 'serialize') return databases[call](name);
    if (call === 'restore') return databases.restore(name, others[0] as Uint8Array);
    if (call === 'remove') return databases.remove(name, others[0] as string | undefined);
    if (call === 'save') return; // a file always contains everything
    const db = await databases.get(name);
    if (call === 'exec') return db.exec(others[0] as string);
    return ask(db, asker, ...(others as [SqlStep[], BatchOptions?]));
  }

  return (question: SqlRequest, asker: RequestingTab | null): Promise<unknown> => {
    const answer = last.then(() => perform(question, asker));
    last = answer.catch(() => {});
    return answer;
  };
}
