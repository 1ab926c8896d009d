/**
 * For what the server is asked again and again: an answer that is older than what has come since changes nothing, and
 * no more does a failure. Questions with a key of their own don't touch each other.
 */
export function createFreshAnswers() {
  let now = 0;
  /** What came last: an answer, as of when it was asked for, or a change. */
  const news = new Map<string, { at: number; isAnswer: boolean }>();

  /** Asks anew when something has changed meanwhile. */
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
    /** Something was changed here, or heard of, that an answer on its way cannot know. */
    outdate(key = '') {
      now += 1;
      news.set(key, { at: now, isAnswer: false });
    },
  };
}
