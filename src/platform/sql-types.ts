export type SqlValue = string | number | null | Uint8Array;

/** A statement with its parameters. */
export type SqlStep = [sql: string, params?: SqlValue[]];

export interface SqlAnswer<Row = unknown> {
  rows: Row[];
  /** Of a statement that writes. */
  changes: number;
}

/** To `batch<[Chat, Message]>([…, …])`, two questions. */
export type SqlAnswers<Rows extends unknown[]> = { [Place in keyof Rows]: SqlAnswer<Rows[Place]> };

export interface BatchOptions {
  /** All steps count, or none. Steps that write need it. */
  transaction?: boolean;
  /** What the steps of a transaction follow from. Should it be otherwise by then, the batch fails with `CHANGED`. */
  seen?: SqlSeen[];
}

/** A question, and the values that it found as `valuesOf` writes them. */
export type SqlSeen = [question: SqlStep, values: string];

export const valuesOf = (rows: unknown[]) => JSON.stringify(rows.map((row) => Object.values(row as object)));

/** The name of an error. */
export const CHANGED = 'ChangedMeanwhileError';

export function checkSeen(rows: unknown[], values: string): void {
  if (valuesOf(rows) === values) return;
  throw Object.assign(new Error('what the transaction follows from has changed'), { name: CHANGED });
}

/** One open connection. */
export interface RawDb {
  /** Who calls need not wait for the answer before; otherwise calls must come one by one. */
  readonly keepsOrder?: boolean;
  /** One or more statements without parameters. */
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqlValue[]): Promise<{ changes: number }>;
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  /** What belongs together: one wait for all of it, and no other statement between. */
  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions): Promise<SqlAnswers<Rows>>;
  /** The whole database as a byte image. */
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
  /** Where it lives in memory: ends when its image has everything. */
  save?(): Promise<void>;
}
