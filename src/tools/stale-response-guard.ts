/**
 * Ignores stale responses to requests that are sent repeatedly: a response or failure that is older than the
 * latest event has no effect. Requests with different keys are independent.
 */
export function createStaleResponseGuard() {
  /** Counts requests and changes, to tell which came first. */
  let eventCount = 0;
  /** The latest event per key: a response, dated by its request, or a change. */
  const latestEvents = new Map<string, { at: number; isChange: boolean }>();

  /** Repeats the request if something has changed in the meantime. */
  async function request<Result>(
    sendRequest: () => Promise<Result>,
    onResponse: (response: Result) => unknown,
    key = '',
  ): Promise<void> {
    eventCount += 1;
    const sentAt = eventCount;
    const [result] = await Promise.allSettled([sendRequest()]);
    const latest = latestEvents.get(key);
    if (latest && latest.at > sentAt) {
      if (latest.isChange) await request(sendRequest, onResponse, key);
      return;
    }
    if (result.status === 'rejected') throw result.reason;
    latestEvents.set(key, { at: sentAt, isChange: false });
    await onResponse(result.value);
  }

  return {
    request,
    /** Call it after a change, made here or received, that responses in flight cannot contain. */
    invalidate(key = '') {
      eventCount += 1;
      latestEvents.set(key, { at: eventCount, isChange: true });
    },
  };
}
