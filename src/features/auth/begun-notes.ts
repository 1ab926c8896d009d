import { readNote, writeNote } from '@/core/page-session';
import { parseJson } from '@/core/parse-json';

/** The server forgets codes, calls and what was confirmed; a phone keeps its notes until the app is opened again. */
const LASTS_MS = 3_600_000;

interface Dated<Value> {
  at: number;
  value: Value;
}

/** What was begun with the account before the page or the app went, unless that was more than an hour ago. */
export function recallBegun<Value>(name: string): Value | null {
  const note = parseJson(readNote(name)) as Dated<Value> | null;
  return note && Date.now() - note.at < LASTS_MS ? note.value : null;
}

export function noteBegun<Value>(name: string, value: Value | null) {
  writeNote(name, value === null ? null : JSON.stringify({ at: Date.now(), value } satisfies Dated<Value>));
}
