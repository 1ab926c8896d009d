import { onPageHide } from '@/platform/app-state';
import { getActiveAccountScope, onAccountScopeChange } from './account-scope';
import { readNote, writeNote } from './page-session';
import { parseJson } from './parse-json';

const NOTE = 'reload';

interface Kept {
  scope: string;
  values: Record<string, unknown>;
}

/** By name, of what each value consists at the moment. */
const noted = new Map<string, () => unknown>();

function keptValues(): Kept['values'] {
  const kept = parseJson(readNote(NOTE)) as Kept | null;
  return kept && kept.scope === getActiveAccountScope() ? kept.values : {};
}

/**
 * A reloaded page goes on with the value, for the same person and in the same browser tab only. The answer reads what
 * the last page has left; null without.
 */
export function noteForReload<Value>(name: string, current: () => Value): () => Value | null {
  noted.set(name, current);
  return () => (keptValues()[name] as Value | undefined) ?? null;
}

onAccountScopeChange((scope) => {
  const kept = parseJson(readNote(NOTE)) as Kept | null;
  if (kept && kept.scope !== scope) writeNote(NOTE, null);
});

onPageHide(() => {
  const scope = getActiveAccountScope();
  // A page that goes before it knows whose it is leaves the notes to the next one.
  if (!scope) return;
  // Some screens were not opened on this page: theirs wait on.
  const values = { ...keptValues(), ...Object.fromEntries([...noted].map(([name, now]) => [name, now()])) };
  writeNote(NOTE, JSON.stringify({ scope, values } satisfies Kept));
});
