import { getActiveAccountScope, onAccountScopeChange, sanitizeAccountScope } from '@/core/account-scope';
import { parseJson } from '@/core/parse-json';
import { onPageHide } from '@/platform/app-state';
import type { RawDb, SqlValue } from '@/platform/sql';
import { namesBy } from './field-kinds';
import { OUTGOING_FIELDS } from './fields';
import { insertRows } from './rows';

/**
 * Messages that their chat shows while the device still writes them. A page that ends meanwhile leaves copies: nothing
 * that has to be waited for is sure to happen then.
 */

export const OUTGOING_COLUMNS = namesBy(OUTGOING_FIELDS, 'first', 'latest');

type Row = Partial<Record<keyof typeof OUTGOING_FIELDS, SqlValue>>;

const PREFIX = 'kestrup:unsent:';
const prefixOf = (scope: string) => `${PREFIX}${sanitizeAccountScope(scope)}:`;

/** By the name of their copy. */
const underWay = new Map<string, Row>();
const copied = new Set<string>();

onPageHide(() => {
  for (const [name, row] of underWay) {
    try {
      localStorage.setItem(name, JSON.stringify(row, OUTGOING_COLUMNS));
      copied.add(name);
    } catch {
      // No room: the device may still get to write it.
    }
  }
});

/** Until `write` has ended, the end of the page leaves a copy of the message. */
export async function copiedUntilKept(row: Row, write: () => Promise<void>): Promise<void> {
  const name = prefixOf(getActiveAccountScope() ?? '') + row.localPendingId;
  underWay.set(name, row);
  try {
    await write();
  } finally {
    underWay.delete(name);
    if (copied.delete(name)) localStorage.removeItem(name); // the page has come back
  }
}

function copyNames(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter((name) => name.startsWith(prefix));
  } catch {
    return []; // phones and some private windows have no such store
  }
}

/** Answers whether a page has left any. The server knows by their ids those that have reached it all the same. */
export async function takeOverCopies(
  db: Pick<RawDb, 'run'> & { save(): Promise<void> },
  scope: string,
): Promise<boolean> {
  const names = copyNames(prefixOf(scope));
  if (names.length === 0) return false;
  const rows = names.flatMap((name) => (parseJson(localStorage.getItem(name)) as Row | null) ?? []);
  const values = rows.map((row) => OUTGOING_COLUMNS.map((column) => row[column] ?? null));
  await insertRows(db, 'pending_outgoing_messages', OUTGOING_COLUMNS, values, 'ON CONFLICT DO NOTHING');
  await db.save();
  for (const name of names) localStorage.removeItem(name);
  return true;
}

onAccountScopeChange((scope) => {
  if (scope === null) for (const name of copyNames(PREFIX)) localStorage.removeItem(name);
});
