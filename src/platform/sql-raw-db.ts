import type { BatchOptions, RawDb, SqlResults, SqlStep, SqlValue } from './sql-types';

/** The result of a statement. Rows are arrays, so that column names are not sent with every row. */
export interface StatementResult {
  columns: string[];
  rows: SqlValue[][];
  changes: number;
}

/** An engine that accepts several statements at once. */
export interface BatchEngine {
  exec(sql: string): Promise<void>;
  ask(steps: SqlStep[], options?: BatchOptions): Promise<StatementResult[]>;
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
}

const toRecords = <Row>({ columns, rows }: StatementResult) =>
  rows.map((values) => {
    const record: Record<string, SqlValue> = {};
    for (const [place, name] of columns.entries()) record[name] = values[place]!;
    return record as Row;
  });

/** Wraps an engine's database in the interface that the rest of the app uses. */
export function createRawDb(engine: BatchEngine): RawDb {
  const askOne = async (sql: string, params?: SqlValue[]) => (await engine.ask([[sql, params]]))[0]!;
  const getAll = async <Row>(sql: string, params?: SqlValue[]) => toRecords<Row>(await askOne(sql, params));
  return {
    exec: (sql) => engine.exec(sql),
    run: async (sql, params) => ({ changes: (await askOne(sql, params)).changes }),
    getFirst: async <Row>(sql: string, params?: SqlValue[]) => (await getAll<Row>(sql, params))[0] ?? null,
    getAll,
    async batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
      const found = await engine.ask(steps, options);
      return found.map((part) => ({ rows: toRecords(part), changes: part.changes })) as SqlResults<Rows>;
    },
    serialize: () => engine.serialize(),
    close: () => engine.close(),
  };
}
