/**
 * Changes that are done, but that a full device could not delete. Sent again, by this tab, another one or the
 * next start, they would undo later changes. A full browser still accepts such a short note; a phone has no
 * place for it and remembers only until the app ends.
 */

const PREFIX = 'kestrup:done:';
const done = new Set<string>();

export function markOperationsDone(operationIds: string[]): void {
  for (const id of operationIds) done.add(id);
  try {
    for (const id of operationIds) localStorage.setItem(PREFIX + id, '1');
  } catch {
    // Only this tab remembers it.
  }
}

export function isDone(operationId: string): boolean {
  try {
    return done.has(operationId) || localStorage.getItem(PREFIX + operationId) !== null;
  } catch {
    return false;
  }
}

/** Call once the device has deleted them. */
export function unmarkOperationsDone(operationIds: string[]): void {
  for (const id of operationIds) done.delete(id);
  try {
    for (const id of operationIds) localStorage.removeItem(PREFIX + id);
  } catch {
    // There are no notes.
  }
}
