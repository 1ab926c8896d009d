/**
 * Remembers changes that the server has received but that could not be deleted because the device is full.
 * Otherwise this tab, another one or the next start would send them again and undo later changes. A full
 * browser still has space for such short localStorage entries. Phones have no localStorage, so they remember
 * the changes only until the app closes.
 */

const PREFIX = 'kestrup:done:';
const doneIds = new Set<string>();

export function markOperationsDone(operationIds: string[]): void {
  for (const id of operationIds) doneIds.add(id);
  try {
    for (const id of operationIds) localStorage.setItem(PREFIX + id, '1');
  } catch {
    // Only this tab remembers them.
  }
}

export function isOperationDone(operationId: string): boolean {
  try {
    return doneIds.has(operationId) || localStorage.getItem(PREFIX + operationId) !== null;
  } catch {
    return false;
  }
}

/** Call once the changes are deleted from the database. */
export function unmarkOperationsDone(operationIds: string[]): void {
  for (const id of operationIds) doneIds.delete(id);
  try {
    for (const id of operationIds) localStorage.removeItem(PREFIX + id);
  } catch {
    // Without localStorage, nothing is stored there.
  }
}
