import { getAppState, onAppStateChange, onPageHide, onPageLeaving } from '@/platform/app-state';
import { readSessionStorage, writeSessionStorage } from '@/platform/session-storage';
import { isOver } from '@/tools/is-over';
import { parseJson } from '../tools/parse-json';
import { getActiveAccountScope, onAccountScopeChange } from './account-scope';

/** What the next page of a browser tab, or the next start of the phone app, needs to know about this one. */

interface Note<Value> {
  at: number;
  value: Value;
}

/** Notes expire: a phone keeps them until the app is opened again, which may be weeks later. */
const LASTS_MS = 3_600_000;

/** Returns null if there is no note or it has expired. */
export function readReloadItem<Value>(name: string, lastsMs = LASTS_MS): Value | null {
  const note = parseJson(readSessionStorage(name)) as Note<Value> | null;
  return note && !isOver(note.at, lastsMs) ? note.value : null;
}

/** Writes a note; null deletes it. Returns false if it could not be written. */
export const writeReloadItem = (name: string, value: unknown): boolean =>
  writeSessionStorage(name, value === null ? null : JSON.stringify({ at: Date.now(), value }));

const LEFT_VALUES = 'reload';

interface LeftValues {
  scope: string;
  values: Record<string, unknown>;
}

/** By name, a function that returns the current value. */
const noted = new Map<string, () => unknown>();

/** The values that the last page left. Some screens read theirs only when they open. */
let left = readReloadItem<LeftValues>(LEFT_VALUES, Number.POSITIVE_INFINITY);

/** Deletes the notes once the app is in use: a message sent now must not return as a draft. */
const forget = () => void writeReloadItem(LEFT_VALUES, null);
// A phone also starts the app in the background to show a notification, and may kill it again.
if (getAppState() === 'active') forget();

const leftValues = (): LeftValues['values'] =>
  left && left.scope === getActiveAccountScope() ? left.values : {};

/**
 * Keeps a value across a page reload, for the same account and browser tab only, or across a restart after
 * the phone killed the app. The returned function reads what was left, or null.
 */
export function persistAcrossReload<Value>(name: string, current: () => Value): () => Value | null {
  noted.set(name, current);
  return () => (leftValues()[name] as Value | undefined) ?? null;
}

/** Drops the values when their owner has signed out, here or in another tab. */
export function clearPersistedValues() {
  left = null;
  forget();
}

onAccountScopeChange((scope) => {
  if (left && left.scope !== scope) clearPersistedValues();
});

function keep() {
  const scope = getActiveAccountScope();
  // Values that this page has not used are passed on to the next: it may close before anyone signs in or a
  // screen opens.
  const values = { ...leftValues(), ...Object.fromEntries([...noted].map(([name, now]) => [name, now()])) };
  if (scope) left = { scope, values };
  if (left) writeReloadItem(LEFT_VALUES, left);
}

onPageLeaving(keep);
onPageHide(keep);
// Phones kill hidden apps and pages without further notice.
onAppStateChange((state) => (state === 'active' ? forget() : keep()));
