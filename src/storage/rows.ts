import type { SqlStep, SqlValue } from '@/platform/sql';
import { parseJson } from '@/tools/parse-json';
import { type Fields, listFlags, type RecordOf } from './field-types';

/** Below the engine's limit on bound values. Full chunks have the same SQL text, which engines cache. */
const ROWS_PER_STATEMENT = 100;

/** Returns statements for `writeBatch` that insert many rows each. */
export function createInsertSteps(
  table: string,
  columns: readonly string[],
  rows: SqlValue[][],
  conflictClause = '',
): SqlStep[] {
  const row = `(${columns.map(() => '?').join(',')})`;
  const steps: SqlStep[] = [];
  for (let start = 0; start < rows.length; start += ROWS_PER_STATEMENT) {
    const chunk = rows.slice(start, start + ROWS_PER_STATEMENT);
    const placeholders = chunk.map(() => row).join(',');
    steps.push([
      `INSERT INTO ${table} (${columns.join(',')}) VALUES ${placeholders} ${conflictClause}`,
      chunk.flat(),
    ]);
  }
  return steps;
}

/** Inserts rows without starting a transaction: they need none, or the caller has already started one. */
export async function insertRows(
  db: { run(sql: string, params?: SqlValue[]): Promise<unknown> },
  ...rows: Parameters<typeof createInsertSteps>
): Promise<void> {
  for (const step of createInsertSteps(...rows)) await db.run(...step);
}

/** For `own_read_marks`, which only move forward. */
export const ADVANCE_READ_MARK = `ON CONFLICT(conversationId) DO UPDATE SET sequence = MAX(sequence, excluded.sequence),
  toldSequence = MAX(toldSequence, excluded.toldSequence)`;

/**
 * True while the server still counts messages that the user has read, because it has not received the read
 * mark.
 */
export const unsentReadMarkCondition = (
  conversationId: string,
) => `EXISTS (SELECT 1 FROM own_read_marks AS mark
  WHERE mark.conversationId = ${conversationId} AND mark.sequence > mark.toldSequence)`;

/** Returns `column = excluded.column` for each column. */
export function overwriteColumns(columns: readonly string[]): string {
  return columns.map((column) => `${column} = excluded.${column}`).join(', ');
}

/** Like `overwriteColumns`, but null keeps the existing value. */
export function overwriteColumnsUnlessNull(columns: readonly string[]): string {
  return columns.map((column) => `${column} = COALESCE(excluded.${column}, ${column})`).join(', ');
}

export const toSql = (value: unknown): SqlValue =>
  typeof value === 'boolean' ? toFlag(value) : ((value as SqlValue | undefined) ?? null);

/**
 * Returns a function that converts rows of a table described in `fields.ts`. It modifies the rows themselves:
 * copying many would take time.
 */
export function createRowReader<Described extends Fields>(fields: Described) {
  const flags = listFlags(fields);
  return (row: Record<string, unknown>): RecordOf<Described> => {
    for (const name of flags) {
      if (row[name] !== null) row[name] = row[name] === 1;
    }
    return row as RecordOf<Described>;
  };
}

/**
 * Returns a function that creates statements for a table described in `fields.ts`. They insert records, or
 * merge them into the existing rows with the same first field. Missing values get the empty value of their
 * field. `extraConflictClause` is for the table's other unique columns.
 */
export function createRowWriter<Described extends Fields>(
  table: string,
  fields: Described,
  extraConflictClause = '',
) {
  const columns = Object.keys(fields).filter((name) => fields[name]!.rule !== 'separate');
  const columnsByRule = (rule: string) => columns.filter((name) => fields[name]!.rule === rule);
  const assignments = [
    overwriteColumns(columnsByRule('latest')),
    overwriteColumnsUnlessNull(columnsByRule('known')),
  ]
    .filter(Boolean)
    .join(', ');
  const conflictClause = `ON CONFLICT(${columns[0]}) DO UPDATE SET ${assignments} ${extraConflictClause}`;
  return (records: Partial<RecordOf<Described>>[]): SqlStep[] => {
    const rows = records.map((record) =>
      columns.map((name) => toSql(record[name as keyof Described] ?? fields[name]!.empty)),
    );
    return createInsertSteps(table, columns, rows, conflictClause);
  };
}

/** Binds a list of strings of any length as one value: `id IN ${JSON_LIST}` with `JSON.stringify(ids)`. */
export const JSON_LIST = '(SELECT value FROM json_each(?))';

export const toFlag = (value: boolean | null | undefined): number => (value ? 1 : 0);

/** Returns the parsed list, or null if the text is missing, malformed or not a list. */
export function parseList<T>(json: string | null | undefined): T[] | null {
  const value = parseJson(json);
  return Array.isArray(value) ? value : null;
}
