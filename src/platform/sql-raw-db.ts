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
  runBatch(steps: SqlStep[], options?: BatchOptions): Promise<StatementResult[]>;
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
}

const toRecords = <Row>({ columns, rows }: StatementResult) =>
  rows.map((values) => {
    const record: Record<string, SqlValue> = {};
    for (const [index, name] of columns.entries()) record[name] = values[index]!;
    return record as Row;
  });

/** Wraps an engine's database in the interface that the rest of the app uses. */
export function createRawDb(engine: BatchEngine): RawDb {
  const runOne = async (sql: string, params?: SqlValue[]) => (await engine.runBatch([[sql, params]]))[0]!;
  const getAll = async <Row>(sql: string, params?: SqlValue[]) => toRecords<Row>(await runOne(sql, params));
  return {
    exec: (sql) => engine.exec(sql),
    run: async (sql, params) => ({ changes: (await runOne(sql, params)).changes }),
    getFirst: async <Row>(sql: string, params?: SqlValue[]) => (await getAll<Row>(sql, params))[0] ?? null,
    getAll,
    async batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
      const results = await engine.runBatch(steps, options);
      return results.map((result) => ({
        rows: toRecords(result),
        changes: result.changes,
      })) as SqlResults<Rows>;
    },
    serialize: () => engine.serialize(),
    close: () => engine.close(),
  };
}
