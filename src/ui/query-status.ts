/** Distinguishes an empty result from one that is still loading or has failed. */
export type QueryStatus = 'loading' | 'success' | 'error';

export const SEARCH_FAILED = 'Не удалось выполнить поиск. Проверьте подключение.';
export const LOADING_FAILED = 'Не удалось загрузить — проверьте соединение';

/** A row in a list whose content is not known yet. */
export interface QueryStatusRow {
  kind: 'loading' | 'error';
  key: string;
}

/** Returns the rows. If there are none yet because they are loading or have failed, a row says so. */
export function withStatusRow<Row>(rows: Row[], status: QueryStatus | 'idle'): (Row | QueryStatusRow)[] {
  const isUnknown = status === 'loading' || status === 'error';
  return rows.length === 0 && isUnknown ? [{ kind: status, key: status }] : rows;
}
