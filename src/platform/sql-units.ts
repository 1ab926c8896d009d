import type { BatchOptions, RawDb, SqlAnswers, SqlStep, SqlValue } from './sql-types';

/** What a statement has found. Rows are lists: on their way between threads the names would travel with each value. */
export interface Found {
  columns: string[];
  rows: SqlValue[][];
  changes: number;
}

/** An engine that takes several statements at once. */
export interface UnitEngine {
  exec(sql: string): Promise<void>;
  ask(steps: SqlStep[], options?: BatchOptions): Promise<Found[]>;
  serialize(): Promise<Uint8Array>;
  close(): Promise<void>;
}

const toRecords = <Row>({ columns, rows }: Found) =>
  rows.map((values) => {
    const record: Record<string, SqlValue> = {};
    for (const [place, name] of columns.entries()) record[name] = values[place]!;
    return record as Row;
  });

/** An engine's database as the rest of the app knows one. */
export function openUnits(engine: UnitEngine): RawDb {
  const askOne = async (sql: string, params?: SqlValue[]) => (await engine.ask([[sql, params]]))[0]!;
  const getAll = async <Row>(sql: string, params?: SqlValue[]) => toRecords<Row>(await askOne(sql, params));
  return {
    exec: (sql) => engine.exec(sql),
    run: async (sql, params) => ({ changes: (await askOne(sql, params)).changes }),
    getFirst: async <Row>(sql: string, params?: SqlValue[]) => (await getAll<Row>(sql, params))[0] ?? null,
    getAll,
    async batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) {
      const found = await engine.ask(steps, options);
      return found.map((part) => ({ rows: toRecords(part), changes: part.changes })) as SqlAnswers<Rows>;
    },
    serialize: () => engine.serialize(),
    close: () => engine.close(),
  };
}
