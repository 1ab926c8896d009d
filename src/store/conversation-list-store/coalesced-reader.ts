/** Reads the given chats again; without IDs, the whole list. */
type Read = (conversationIds?: string[]) => Promise<void>;

/**
 * Runs one read at a time, with at most one more waiting. Each caller sees everything written before its
 * call, and all callers during a read share the next one.
 */
export function createCoalescedReader(read: Read): Read {
  let last: Promise<void> = Promise.resolve();
  let next: { ids: Set<string>; isWhole: boolean; done: Promise<void> } | null = null;

  const begin = (before: Promise<void>) => {
    const ids = new Set<string>();
    const reading = { ids, isWhole: false, done: before };
    reading.done = before
      .catch(() => {}) // already reported to its callers
      .then(() => {
        next = null;
        return read(reading.isWhole ? undefined : [...ids]);
      });
    last = reading.done;
    return reading;
  };

  return (conversationIds) => {
    next ??= begin(last);
    if (!conversationIds) next.isWhole = true;
    for (const id of conversationIds ?? []) next.ids.add(id);
    return next.done;
  };
}
