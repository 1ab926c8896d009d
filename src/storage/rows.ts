import type { RawDb, SqlValue } from '@/platform/sql';

/** Below the engine's limit on bound values; a full chunk repeats its SQL text, which engines cache. */
const ROWS_PER_STATEMENT = 100;

/**
 * Inserts many rows with few calls: in a browser each call crosses to the engine's worker.
 * `ending` is the ON CONFLICT part.
 */
export async function insertRows(
  db: Pick<RawDb, 'run'>,
  table: string,
  columns: readonly string[],
  rows: SqlValue[][],
  ending = '',
): Promise<void> {
  const row = `(${columns.map(() => '?').join(',')})`;
  for (let start = 0; start < rows.length; start += ROWS_PER_STATEMENT) {
    const chunk = rows.slice(start, start + ROWS_PER_STATEMENT);
    await db.run(
      `INSERT INTO ${table} (${columns.join(',')}) VALUES ${chunk.map(() => row).join(',')} ${ending}`,
      chunk.flat(),
    );
  }
}

/** `column = excluded.column` for each of them. */
export function takeIncoming(columns: readonly string[]): string {
  return columns.map((column) => `${column} = excluded.${column}`).join(', ');
}

/** The same, but null leaves what is there. */
export function takeKnown(columns: readonly string[]): string {
  return columns.map((column) => `${column} = COALESCE(excluded.${column}, ${column})`).join(', ');
}

/** A list of texts as one bound value, however long it is: `id IN ${LISTED}` with `JSON.stringify(ids)`. */
export const LISTED = '(SELECT value FROM json_each(?))';

export const flag = (value: boolean | null | undefined): number => (value ? 1 : 0);

/** The parsed list, or none when the text is missing, broken or something else. */
export function parseList<T>(json: string | null | undefined): T[] | null {
  const value = parseJson(json);
  return Array.isArray(value) ? value : null;
}

/** Null for a missing or broken text. */
export function parseJson(json: string | null | undefined): unknown {
  if (!json) return null;
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}
