import { closedTabChannel } from './closed-tabs';
import { withCrossTabLock } from './cross-tab-lock';
import type { RequestingTab, SqlRequest } from './sql-requests';

/**
 * All tabs share one set of databases. The worker that holds the lock, the keeper, has them open and serves
 * the others. It uses channels that bypass the pages, because hidden pages are slow. When its tab closes, the
 * lock passes to the next worker, which receives all unanswered requests again.
 *
 * Tabs with different versions of the app communicate here: messages may only be extended.
 */

const KEEPER_LOCK = 'databases';
/** Every worker holds its own lock for as long as it lives. */
const lockOf = (tab: string) => `database-tab-${tab}`;
const channelOf = (tab: string) => new BroadcastChannel(`kestrup-database-${tab}`);

/** `asker` is null for a request that ends with this worker, because no one would repeat it. */
export type Answer = (question: SqlRequest, asker: RequestingTab | null) => Promise<unknown>;

interface Asked {
  question: SqlRequest;
  asker: RequestingTab;
}

interface Answered {
  number: number;
  result?: unknown;
  error?: { name: string; message: string };
}

/** A new worker asks for the keeper, and the keeper announces its tab. */
type Told = { keeper: string | null };

interface Unanswered {
  question: SqlRequest;
  /** A keeper has received the request and may have executed it. */
  isAsked: boolean;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const forever = () => new Promise<never>(() => {});

/** Handles the requests of this worker's page. `onKeeper` is called when it takes over the databases. */
export function shareAmongTabs(answer: Answer, onKeeper: () => void) {
  const tab: string = crypto.randomUUID();
  const unanswered = new Map<number, Unanswered>();
  let lastNumber = 0;
  let keeperTab: string | null = null;
  let toKeeper: BroadcastChannel | null = null;
  const hall = new BroadcastChannel('kestrup-database');
  const own = channelOf(tab);

  function askerOf(number: number): RequestingTab {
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
      closedTabChannel.send(null);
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
    closedTabChannel.send(null);
    return forever();
  });

  return (question: SqlRequest): Promise<unknown> => {
    if (keeperTab === tab) return answer(question, null);
    return new Promise((resolve, reject) => {
      const number = ++lastNumber;
      const waiting = { question, isAsked: false, resolve, reject };
      unanswered.set(number, waiting);
      post(number, waiting);
    });
  };
}
