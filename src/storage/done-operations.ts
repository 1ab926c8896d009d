/**
 * Changes that are done with, though a full device has them still. Sent once more, by this tab, another one or the next
 * start, they would undo what has been changed since. Browsers take such a short note also then; a phone has no place for
 * it and remembers until the app ends.
 */

const PREFIX = 'kestrup:done:';
const done = new Set<string>();

export function noteDone(operationIds: string[]): void {
  for (const id of operationIds) done.add(id);
  try {
    for (const id of operationIds) localStorage.setItem(PREFIX + id, '1');
  } catch {
    // This tab remembers it.
  }
}

export function isDone(operationId: string): boolean {
  try {
    return done.has(operationId) || localStorage.getItem(PREFIX + operationId) !== null;
  } catch {
    return false;
  }
}

/** The device has them no more. */
export function forgetDone(operationIds: string[]): void {
  for (const id of operationIds) done.delete(id);
  try {
    for (const id of operationIds) localStorage.removeItem(PREFIX + id);
  } catch {
    // There are no notes.
  }
}
