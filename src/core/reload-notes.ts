import { onAppStateChange, onPageHide } from '@/platform/app-state';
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

/** By the last page. Some screens ask for theirs only when they are opened. */
let left = parseJson(readNote(NOTE)) as Kept | null;

/** Whoever is back goes on here: what he sends now must not come again as a draft. */
const forget = () => void writeNote(NOTE, null);
forget();

const keptValues = (): Kept['values'] => (left && left.scope === getActiveAccountScope() ? left.values : {});

/**
 * A reloaded page goes on with the value, for the same person and in the same browser tab only, and so does an app that
 * the phone has ended. The answer reads what was left; null without.
 */
export function noteForReload<Value>(name: string, current: () => Value): () => Value | null {
  noted.set(name, current);
  return () => (keptValues()[name] as Value | undefined) ?? null;
}

onAccountScopeChange((scope) => {
  if (!left || left.scope === scope) return;
  left = null;
  forget();
});

function keep() {
  const scope = getActiveAccountScope();
  // A page that goes before it knows whose it is leaves the notes to the next one; some screens were not opened here.
  const values = { ...keptValues(), ...Object.fromEntries([...noted].map(([name, now]) => [name, now()])) };
  if (scope) left = { scope, values };
  if (left) writeNote(NOTE, JSON.stringify(left));
}

onPageHide(keep);
// Phones end apps and pages out of sight, without another word.
onAppStateChange((state) => (state === 'active' ? forget() : keep()));
