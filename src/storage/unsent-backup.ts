/**
 * A chat shows a new message while the database is still writing it. The page may close at any moment, so
 * until then a copy is kept in localStorage, which is written synchronously.
 */
import { getActiveAccountScope, onAccountScopeChange, sanitizeAccountScope } from '@/core/account-scope';
import type { RawDb, SqlValue } from '@/platform/sql';
import { parseJson } from '@/tools/parse-json';
import { listFieldsByRule } from './field-types';
import { OUTGOING_FIELDS } from './fields';
import { insertRows } from './rows';

const OUTGOING_COLUMNS = listFieldsByRule(OUTGOING_FIELDS, 'first', 'latest');

type Row = Partial<Record<keyof typeof OUTGOING_FIELDS, SqlValue>>;

const PREFIX = 'kestrup:unsent:';
const getPrefix = (scope: string) => `${PREFIX}${sanitizeAccountScope(scope)}:`;

/** Keeps a copy of the message until `write` has finished. Other tabs and the next start can find it. */
export async function withUnsentBackup(row: Row, write: () => Promise<void>): Promise<void> {
  const name = getPrefix(getActiveAccountScope() ?? '') + row.localPendingId;
  try {
    localStorage.setItem(name, JSON.stringify(row, OUTGOING_COLUMNS));
  } catch {
    // localStorage is full or missing: only the database stores the message.
  }
  await write().finally(() => removeCopies([name]));
}

function listCopies(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter((name) => name.startsWith(prefix));
  } catch {
    return []; // phones and some private windows have no localStorage
  }
}

function removeCopies(names: string[]): void {
  try {
    for (const name of names) localStorage.removeItem(name);
  } catch {
    // Without localStorage, there are no copies.
  }
}

/**
 * Stores the copies that closed pages have left, and returns whether there were any. Some may have been sent
 * already: the server recognises them by their ids.
 */
export async function restoreUnsentBackups(
  db: Pick<RawDb, 'run'> & { save(): Promise<void> },
  scope: string,
): Promise<boolean> {
  const names = listCopies(getPrefix(scope));
  if (names.length === 0) return false;
  const rows = names.flatMap((name) => (parseJson(localStorage.getItem(name)) as Row | null) ?? []);
  const values = rows.map((row) => OUTGOING_COLUMNS.map((column) => row[column] ?? null));
  await insertRows(db, 'pending_outgoing_messages', OUTGOING_COLUMNS, values, 'ON CONFLICT DO NOTHING');
  await db.save();
  removeCopies(names);
  return true;
}

onAccountScopeChange((scope) => {
  if (scope === null) removeCopies(listCopies(PREFIX));
});
