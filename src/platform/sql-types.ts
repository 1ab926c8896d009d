export type SqlValue = string | number | null | Uint8Array;

/** One open connection. Statements run in the order they are called. */
export interface RawDb {
  /** One or more statements without parameters. */
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqlValue[]): Promise<{ changes: number }>;
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  /** BEGIN, the body, COMMIT; ROLLBACK and the body's failure when it fails. */
  withTransaction(body: () => Promise<void>): Promise<void>;
  /** The whole database as a byte image. */
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
}
