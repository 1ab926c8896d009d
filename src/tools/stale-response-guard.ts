/**
 * Ignores stale responses to requests that are sent repeatedly: a response or failure that is older than the
 * latest news has no effect. Requests with different keys are independent.
 */
export function createStaleResponseGuard() {
  let now = 0;
  /** Latest news by key: a response, dated by its request, or a change. */
  const news = new Map<string, { at: number; isAnswer: boolean }>();

  /** Repeats the request if something has changed in the meantime. */
  async function ask<Answer>(
    request: () => Promise<Answer>,
    take: (answer: Answer) => unknown,
    key = '',
  ): Promise<void> {
    now += 1;
    const at = now;
    const end = await request().then(
      (answer) => () => {
        news.set(key, { at, isAnswer: true });
        return take(answer);
      },
      (error) => () => Promise.reject(error),
    );
    const last = news.get(key);
    if (!last || last.at < at) await end();
    else if (!last.isAnswer) await ask(request, take, key);
  }

  return {
    ask,
    /** Reports a change, made here or received, that a response in flight cannot contain. */
    outdate(key = '') {
      now += 1;
      news.set(key, { at: now, isAnswer: false });
    },
  };
}
