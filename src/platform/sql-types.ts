export type SqlValue = string | number | null | Uint8Array;

/** A statement with its parameters. */
export type SqlStep = [sql: string, params?: SqlValue[]];

export interface SqlResult<Row = unknown> {
  rows: Row[];
  /** The number of rows that a write has changed. */
  changes: number;
}

/** The results of a batch, such as `batch<[Chat, Message]>([…, …])` for two queries. */
export type SqlResults<Rows extends unknown[]> = { [Index in keyof Rows]: SqlResult<Rows[Index]> };

export interface BatchOptions {
  /** All steps take effect, or none. Required for steps that write. */
  transaction?: boolean;
  /**
   * Query results that the transaction is based on. If they have changed, the batch fails with
   * `DATA_CHANGED_ERROR`. Never rename it: tabs with other versions of the app send and expect this name.
   */
  seen?: SqlPrecondition[];
}

/** A query and the values it returned, as written by `serializeRows`. */
export type SqlPrecondition = [question: SqlStep, values: string];

export const serializeRows = (rows: unknown[]) =>
  JSON.stringify(rows.map((row) => Object.values(row as object)));

export const DATA_CHANGED_ERROR = 'ChangedMeanwhileError';

export function checkPrecondition(rows: unknown[], values: string): void {
  if (serializeRows(rows) === values) return;
  throw Object.assign(new Error('data that the transaction depends on has changed'), {
    name: DATA_CHANGED_ERROR,
  });
}

/** An open database connection. */
export interface RawDb {
  /** Calls do not have to wait for the previous result. If unset, callers must make one call at a time. */
  readonly keepsOrder?: boolean;
  /** One or more statements without parameters. */
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqlValue[]): Promise<{ changes: number }>;
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  /** Runs steps that belong together, with a single wait and no other statement in between. */
  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions): Promise<SqlResults<Rows>>;
  /** Returns the whole database as a byte image. */
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
  /** For in-memory databases: resolves when the image contains everything. */
  save?(): Promise<void>;
}
