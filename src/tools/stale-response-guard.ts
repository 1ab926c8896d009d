/**
 * Ignores stale responses to requests that are sent repeatedly: a response or failure that is older than the
 * latest event has no effect. Requests with different keys are independent.
 */
export function createStaleResponseGuard() {
  let clock = 0;
  /** The latest event per key: a response, dated by its request, or a change. */
  const latest = new Map<string, { at: number; isResponse: boolean }>();

  /** Repeats the request if something has changed in the meantime. */
  async function request<Result>(
    sendRequest: () => Promise<Result>,
    onResponse: (response: Result) => unknown,
    key = '',
  ): Promise<void> {
    clock += 1;
    const at = clock;
    const settle = await sendRequest().then(
      (response) => () => {
        latest.set(key, { at, isResponse: true });
        return onResponse(response);
      },
      (error) => () => Promise.reject(error),
    );
    const newest = latest.get(key);
    if (!newest || newest.at < at) await settle();
    else if (!newest.isResponse) await request(sendRequest, onResponse, key);
  }

  return {
    request,
    /** Reports a change, made here or received, that a response in flight cannot contain. */
    invalidate(key = '') {
      clock += 1;
      latest.set(key, { at: clock, isResponse: false });
    },
  };
}
