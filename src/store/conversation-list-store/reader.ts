/** The chats to read anew; without them the whole list. */
type Read = (conversationIds?: string[]) => Promise<void>;

/**
 * One reading runs and one waits: whoever asks now sees what was written before he asked, and all who ask meanwhile
 * share the next one.
 */
export function createReader(read: Read): Read {
  let last: Promise<void> = Promise.resolve();
  let next: { ids: Set<string>; isWhole: boolean; done: Promise<void> } | null = null;

  const begin = (before: Promise<void>) => {
    const ids = new Set<string>();
    const reading = { ids, isWhole: false, done: before };
    reading.done = before
      .catch(() => {}) // who asked for that one was told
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
