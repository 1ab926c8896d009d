/** Reads the given chats again; without IDs, the whole list. */
type Read = (conversationIds?: string[]) => Promise<void>;

/**
 * Runs one read at a time, with at most one more waiting. Each caller sees everything written before its
 * call, and all callers during a read share the next one.
 */
export function createCoalescedReader(read: Read): Read {
  let last: Promise<void> = Promise.resolve();
  let next: { ids: Set<string>; readsAll: boolean; done: Promise<void> } | null = null;

  const scheduleRead = (before: Promise<void>) => {
    const ids = new Set<string>();
    const scheduled = { ids, readsAll: false, done: before };
    scheduled.done = before
      .catch(() => {}) // already reported to its callers
      .then(() => {
        next = null;
        return read(scheduled.readsAll ? undefined : [...ids]);
      });
    last = scheduled.done;
    return scheduled;
  };

  return (conversationIds) => {
    next ??= scheduleRead(last);
    if (!conversationIds) next.readsAll = true;
    for (const id of conversationIds ?? []) next.ids.add(id);
    return next.done;
  };
}
