/** What the next page of a browser tab, or the next start of the phone app, needs to know about this one. */
import { getAppState, onAppStateChange, onBeforeUnload, onPageHide } from '@/platform/app-state';
import { readSessionStorage, writeSessionStorage } from '@/platform/session-storage';
import { isOver } from '@/tools/is-over';
import { parseJson } from '../tools/parse-json';
import { getActiveAccountScope, onAccountScopeChange } from './account-scope';

interface StoredItem<Value> {
  at: number;
  value: Value;
}

/** Items expire: a phone keeps them until the app is opened again, which may be weeks later. */
const DEFAULT_MAX_AGE_MS = 3_600_000;

/** Returns null if there is no item or it has expired. */
export function readReloadItem<Value>(name: string, maxAgeMs = DEFAULT_MAX_AGE_MS): Value | null {
  const item = parseJson(readSessionStorage(name)) as StoredItem<Value> | null;
  return item && !isOver(item.at, maxAgeMs) ? item.value : null;
}

/** Writes an item; null deletes it. Returns false if it could not be written. */
export const writeReloadItem = (name: string, value: unknown): boolean =>
  writeSessionStorage(name, value === null ? null : JSON.stringify({ at: Date.now(), value }));

const STORAGE_KEY = 'reload';

interface PersistedValues {
  scope: string;
  values: Record<string, unknown>;
}

/** By name, a function that returns the current value. */
const valueGetters = new Map<string, () => unknown>();

/** The values that the last page left. Some screens read theirs only when they open. */
let persisted = readReloadItem<PersistedValues>(STORAGE_KEY, Number.POSITIVE_INFINITY);

/** Deletes the stored values once the app is in use: a message sent now must not return as a draft. */
const deletePersistedValues = () => void writeReloadItem(STORAGE_KEY, null);
// A phone also starts the app in the background to show a notification, and may kill it again.
if (getAppState() === 'active') deletePersistedValues();

const getPersistedValues = (): PersistedValues['values'] =>
  persisted && persisted.scope === getActiveAccountScope() ? persisted.values : {};

/**
 * Keeps a value across a page reload, for the same account and browser tab only, or across a restart after
 * the phone killed the app. The returned function reads what was left, or null.
 */
export function persistAcrossReload<Value>(name: string, getValue: () => Value): () => Value | null {
  valueGetters.set(name, getValue);
  return () => (getPersistedValues()[name] as Value | undefined) ?? null;
}

/** Drops the values when their owner has signed out, here or in another tab. */
export function clearPersistedValues() {
  persisted = null;
  deletePersistedValues();
}

onAccountScopeChange((scope) => {
  if (persisted && persisted.scope !== scope) clearPersistedValues();
});

function persistValues() {
  const scope = getActiveAccountScope();
  // Values that this page has not read are passed on to the next one: this page may close before anyone signs
  // in, or before the screen that reads them opens.
  const values = {
    ...getPersistedValues(),
    ...Object.fromEntries([...valueGetters].map(([name, getValue]) => [name, getValue()])),
  };
  if (scope) persisted = { scope, values };
  if (persisted) writeReloadItem(STORAGE_KEY, persisted);
}

onBeforeUnload(persistValues);
onPageHide(persistValues);
// Phones kill hidden apps and pages without further notice.
onAppStateChange((state) => (state === 'active' ? deletePersistedValues() : persistValues()));
