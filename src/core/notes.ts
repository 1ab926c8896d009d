import { getAppState, onAppStateChange, onPageHide, onPageLeaving } from '@/platform/app-state';
import { readPageNote, writePageNote } from '@/platform/page-notes';
import { isOver } from '@/tools/is-over';
import { parseJson } from '../tools/parse-json';
import { getActiveAccountScope, onAccountScopeChange } from './account-scope';

/** What the next page of a browser tab, or the next start of a phone's app, is to know of this one. */

interface Note<Value> {
  at: number;
  value: Value;
}

/** A phone keeps its notes until the app is opened again, which may be weeks later. */
const LASTS_MS = 3_600_000;

/** Null without one, or when it was written too long ago. */
export function readNote<Value>(name: string, lastsMs = LASTS_MS): Value | null {
  const note = parseJson(readPageNote(name)) as Note<Value> | null;
  return note && !isOver(note.at, lastsMs) ? note.value : null;
}

/** Null forgets it. False when it could not be written. */
export const writeNote = (name: string, value: unknown): boolean =>
  writePageNote(name, value === null ? null : JSON.stringify({ at: Date.now(), value }));

const LEFT_VALUES = 'reload';

interface LeftValues {
  scope: string;
  values: Record<string, unknown>;
}

/** By name, what answers the value as it is now. */
const noted = new Map<string, () => unknown>();

/** The values that the last page has left. Some screens ask for theirs only when they are opened. */
let left = readNote<LeftValues>(LEFT_VALUES, Number.POSITIVE_INFINITY);

/** Once somebody uses the app, the notes are out of date: what he sends now must not come again as a draft. */
const forget = () => void writeNote(LEFT_VALUES, null);
// A phone also starts the app with nobody there, to show a notification, and may end it again.
if (getAppState() === 'active') forget();

const leftValues = (): LeftValues['values'] =>
  left && left.scope === getActiveAccountScope() ? left.values : {};

/**
 * A reloaded page goes on with the value, for the same person and in the same browser tab only, and so does an app that
 * the phone has ended. The answer reads what was left; null without.
 */
export function noteForReload<Value>(name: string, current: () => Value): () => Value | null {
  noted.set(name, current);
  return () => (leftValues()[name] as Value | undefined) ?? null;
}

/** Its owner has signed out, here or in another tab. */
export function dropLeftValues() {
  left = null;
  forget();
}

onAccountScopeChange((scope) => {
  if (left && left.scope !== scope) dropLeftValues();
});

function keep() {
  const scope = getActiveAccountScope();
  // What this page has not used is left to the next one: it may end before anybody is signed in, or a screen is opened.
  const values = { ...leftValues(), ...Object.fromEntries([...noted].map(([name, now]) => [name, now()])) };
  if (scope) left = { scope, values };
  if (left) writeNote(LEFT_VALUES, left);
}

onPageLeaving(keep);
onPageHide(keep);
// Phones end apps and pages out of sight, without another word.
onAppStateChange((state) => (state === 'active' ? forget() : keep()));
