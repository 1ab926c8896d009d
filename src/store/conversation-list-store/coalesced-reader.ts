/** Reads the given chats again; without IDs, the whole list. */
type Read = (conversationIds?: string[]) => Promise<void>;

/**
 * Runs one read at a time, with at most one more waiting. Each caller sees everything written before its
 * call, and all callers during a read share the next one.
 */
export function createCoalescedReader(read: Read): Read {
  let lastRead: Promise<void> = Promise.resolve();
  let waitingRead: { request: { ids: Set<string>; readsAll: boolean }; done: Promise<void> } | null = null;

  const scheduleRead = () => {
    const request = { ids: new Set<string>(), readsAll: false };
    const done = lastRead
      .catch(() => {}) // already reported to its callers
      .then(() => {
        waitingRead = null;
        return read(request.readsAll ? undefined : [...request.ids]);
      });
    lastRead = done;
    return { request, done };
  };

  return (conversationIds) => {
    waitingRead ??= scheduleRead();
    const { request, done } = waitingRead;
    if (!conversationIds) request.readsAll = true;
    for (const id of conversationIds ?? []) request.ids.add(id);
    return done;
  };
}
