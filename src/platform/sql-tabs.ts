import { withCrossTabLock } from './cross-tab-lock';
import { closedTabs } from './gone-tabs';
import type { Asker, SqlQuestion } from './sql-answers';

/**
 * All tabs have one set of databases. The worker that holds the lock keeps it and answers the others, over channels in
 * which pages have no part: hidden ones are slow. When its tab goes, the lock passes to the next worker, and what nobody
 * has answered by then is asked there once more.
 *
 * Tabs of two versions of the app talk to each other here: what travels may only grow.
 */

const KEEPER_LOCK = 'databases';
/** Each worker holds its own for as long as it lives. */
const lockOf = (tab: string) => `database-tab-${tab}`;
const channelOf = (tab: string) => new BroadcastChannel(`kestrup-database-${tab}`);

/** `asker` is null for a question that ends with this worker. */
export type Answer = (question: SqlQuestion, asker: Asker | null) => Promise<unknown>;

interface Asked {
  question: SqlQuestion;
  asker: Asker;
}

interface Answered {
  number: number;
  result?: unknown;
  error?: { name: string; message: string };
}

/** A new worker asks who the keeper is; the keeper tells its tab. */
type Told = { keeper: string | null };

interface Unanswered {
  question: SqlQuestion;
  /** A keeper has heard it, and perhaps done it. */
  isAsked: boolean;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const forever = () => new Promise<never>(() => {});

/** Answers what this worker's page asks. `onKeeper` is called when the databases are this worker's. */
export function shareAmongTabs(answer: Answer, onKeeper: () => void) {
  const tab: string = crypto.randomUUID();
  const unanswered = new Map<number, Unanswered>();
  let lastNumber = 0;
  let keeperTab: string | null = null;
  let toKeeper: BroadcastChannel | null = null;
  const hall = new BroadcastChannel('kestrup-database');
  const own = channelOf(tab);

  function askerOf(number: number): Asker {
    const { isAsked } = unanswered.get(number)!;
    const [oldest = number] = unanswered.keys();
    return { tab, number, oldest, isRepeated: isAsked };
  }

  function post(number: number, waiting: Unanswered) {
    if (!toKeeper) return;
    toKeeper.postMessage({ question: waiting.question, asker: askerOf(number) } satisfies Asked);
    waiting.isAsked = true;
  }

  function follow(other: string) {
    if (!isHere || other === keeperTab || keeperTab === tab) return;
    keeperTab = other;
    toKeeper?.close();
    toKeeper = channelOf(other);
    for (const [number, waiting] of unanswered) post(number, waiting);
  }

  hall.onmessage = ({ data }: MessageEvent<Told>) => {
    if (data.keeper) follow(data.keeper);
    else if (keeperTab === tab) hall.postMessage({ keeper: tab } satisfies Told);
  };

  own.onmessage = ({ data }: MessageEvent<Asked | Answered>) => {
    if ('question' in data) void answerOther(data);
    else settle(data);
  };

  function settle({ number, result, error }: Answered) {
    const waiting = unanswered.get(number);
    unanswered.delete(number);
    if (error) waiting?.reject(Object.assign(new Error(error.message), { name: error.name }));
    else waiting?.resolve(result);
  }

  const others = new Map<string, BroadcastChannel>();

  async function answerOther({ question, asker }: Asked) {
    const { tab: other, number } = asker;
    if (!others.has(other)) greet(other);
    const answered: Answered = await answer(question, asker).then(
      (result) => ({ number, result }),
      ({ name, message }: Error) => ({ number, error: { name, message } }),
    );
    others.get(other)?.postMessage(answered);
  }

  function greet(other: string) {
    others.set(other, channelOf(other));
    void withCrossTabLock(lockOf(other), async () => {
      others.get(other)?.close();
      others.delete(other);
      closedTabs.tell(null);
    });
  }

  let isHere = false;
  void withCrossTabLock(lockOf(tab), () => {
    isHere = true;
    hall.postMessage({ keeper: null } satisfies Told);
    return forever();
  });

  void withCrossTabLock(KEEPER_LOCK, () => {
    keeperTab = tab;
    onKeeper();
    for (const [number, { question, resolve, reject }] of unanswered) {
      answer(question, askerOf(number)).then(resolve, reject);
    }
    unanswered.clear();
    hall.postMessage({ keeper: tab } satisfies Told);
    closedTabs.tell(null);
    return forever();
  });

  return (question: SqlQuestion): Promise<unknown> => {
    if (keeperTab === tab) return answer(question, null);
    return new Promise((resolve, reject) => {
      const number = ++lastNumber;
      const waiting = { question, isAsked: false, resolve, reject };
      unanswered.set(number, waiting);
      post(number, waiting);
    });
  };
}
