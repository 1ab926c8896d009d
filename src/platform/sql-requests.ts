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
  /** Deletes a broken database, unless another tab has replaced it since `open` returned this id. */
  remove(name: string, openingId: string | undefined): Promise<void>;
  /** For in-memory databases: resolves when the saved image contains everything. */
  save(name: string): Promise<void>;
}

export interface SqlRequest {
  call: keyof SqlCalls;
  args: unknown[];
}

/** Another tab, which repeats its request if the tab it was sent to has closed. */
export interface RequestingTab {
  tab: string;
  number: number;
  /** The number of its oldest request without a response. */
  oldest: number;
  isRepeated: boolean;
}

const RESULTS_TABLE = 'writes_of_tabs';
/** Results are kept for tabs that repeat a request. Those from before yesterday are from closed tabs. */
const CREATE_RESULTS_TABLE = `CREATE TABLE IF NOT EXISTS ${RESULTS_TABLE}
    (tab TEXT, number INTEGER, answer TEXT, day INTEGER DEFAULT (unixepoch() / 86400), PRIMARY KEY (tab, number));
  DELETE FROM ${RESULTS_TABLE} WHERE day < unixepoch() / 86400 - 1`;

const isReadStep = ([sql]: SqlStep) => /^\s*(?:SELECT|PRAGMA)\b/i.test(sql);

export const isWriteRequest = ({ call, args }: SqlRequest) =>
  call === 'exec' || (call === 'ask' && !(args[1] as SqlStep[]).every(isReadStep));

type Databases = Pick<SqlCalls, 'open' | 'serialize' | 'restore' | 'remove'> & {
  get(name: string): Promise<EngineDb>;
};

/**
 * Executes one request at a time, whichever tab it comes from. A write for another tab is recorded in the
 * same transaction: if this tab closes before the response has arrived, the next one knows that the write
 * was done.
 */
export function createSqlRequestHandler(databases: Databases) {
  let lastRequest: Promise<unknown> = Promise.resolve();
  const databasesWithResultsTable = new WeakSet<EngineDb>();

  async function readStoredResults(
    db: EngineDb,
    { tab, number }: RequestingTab,
  ): Promise<StatementResult[] | null> {
    const [stored] = await db.runBatch([
      [`SELECT answer FROM ${RESULTS_TABLE} WHERE tab = ? AND number = ?`, [tab, number]],
    ]);
    return stored?.rows[0] ? JSON.parse(String(stored.rows[0][0])) : null;
  }

  const createStoreSteps = (
    { tab, number, oldest }: RequestingTab,
    results: StatementResult[],
  ): SqlStep[] => [
    [`DELETE FROM ${RESULTS_TABLE} WHERE tab = ? AND number < ?`, [tab, oldest]],
    [
      `INSERT INTO ${RESULTS_TABLE} (tab, number, answer) VALUES (?, ?, ?)`,
      [tab, number, JSON.stringify(results)],
    ],
  ];

  async function runBatch(
    db: EngineDb,
    requester: RequestingTab | null,
    steps: SqlStep[],
    options?: BatchOptions,
  ) {
    if (!requester || steps.every(isReadStep)) return db.runBatch(steps, options);
    if (!databasesWithResultsTable.has(db)) await db.exec(CREATE_RESULTS_TABLE);
    databasesWithResultsTable.add(db);
    const storedResults = requester.isRepeated ? await readStoredResults(db, requester) : null;
    return (
      storedResults ??
      db.runBatch(steps, { ...options, transaction: true }, (results) => createStoreSteps(requester, results))
    );
  }

  async function execute({ call, args }: SqlRequest, requester: RequestingTab | null): Promise<unknown> {
    const [name, ...otherArgs] = args as [string, ...unknown[]];
    if (call === 'open' || call === 'serialize') return databases[call](name);
    if (call === 'restore') return databases.restore(name, otherArgs[0] as Uint8Array);
    if (call === 'remove') return databases.remove(name, otherArgs[0] as string | undefined);
    if (call === 'save') return; // only in-memory databases need it, and the worker handles those
    const db = await databases.get(name);
    if (call === 'exec') return db.exec(otherArgs[0] as string);
    return runBatch(db, requester, ...(otherArgs as [SqlStep[], BatchOptions?]));
  }

  return (request: SqlRequest, requester: RequestingTab | null): Promise<unknown> => {
    const result = lastRequest.then(() => execute(request, requester));
    lastRequest = result.catch(() => {});
    return result;
  };
}
