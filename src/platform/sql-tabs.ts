/**
 * All tabs share one set of databases. The worker that holds the lock, the keeper, has them open and serves
 * the others. It uses channels that bypass the pages, because hidden pages are slow. When its tab closes, the
 * lock passes to the next worker, which receives all unanswered requests again.
 *
 * Tabs with different versions of the app communicate here: messages may only be extended.
 */
import { closedTabChannel } from './closed-tabs';
import { withCrossTabLock } from './cross-tab-lock';
import type { RequestingTab, SqlRequest } from './sql-requests';

const KEEPER_LOCK = 'databases';
/** Every worker holds its own lock for as long as it lives. */
const getLockName = (tab: string) => `database-tab-${tab}`;
const openTabChannel = (tab: string) => new BroadcastChannel(`kestrup-database-${tab}`);

/**
 * `requester` is null for a request of this worker's own page: it ends with the worker and is never repeated.
 */
export type RequestHandler = (request: SqlRequest, requester: RequestingTab | null) => Promise<unknown>;

interface RequestMessage {
  question: SqlRequest;
  asker: RequestingTab;
}

interface ResponseMessage {
  number: number;
  result?: unknown;
  error?: { name: string; message: string };
}

/** A new worker asks for the keeper, and the keeper announces its tab. */
type KeeperMessage = { keeper: string | null };

interface PendingRequest {
  request: SqlRequest;
  /** A keeper has received the request and may have executed it. */
  wasSent: boolean;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const holdForever = () => new Promise<never>(() => {});

/** Handles the requests of this worker's page. `onKeeper` is called when it takes over the databases. */
export function shareAmongTabs(handleRequest: RequestHandler, onKeeper: () => void) {
  const tab: string = crypto.randomUUID();
  const pendingRequests = new Map<number, PendingRequest>();
  let lastNumber = 0;
  let keeperTab: string | null = null;
  let keeperChannel: BroadcastChannel | null = null;
  const announcements = new BroadcastChannel('kestrup-database');
  const ownChannel = openTabChannel(tab);

  function toRequestingTab(number: number): RequestingTab {
    const { wasSent } = pendingRequests.get(number)!;
    const [oldest = number] = pendingRequests.keys();
    return { tab, number, oldest, isRepeated: wasSent };
  }

  function sendToKeeper(number: number, pending: PendingRequest) {
    if (!keeperChannel) return;
    keeperChannel.postMessage({
      question: pending.request,
      asker: toRequestingTab(number),
    } satisfies RequestMessage);
    pending.wasSent = true;
  }

  function setKeeper(newKeeper: string) {
    if (!hasTabLock || newKeeper === keeperTab || keeperTab === tab) return;
    keeperTab = newKeeper;
    keeperChannel?.close();
    keeperChannel = openTabChannel(newKeeper);
    for (const [number, pending] of pendingRequests) sendToKeeper(number, pending);
  }

  announcements.onmessage = ({ data }: MessageEvent<KeeperMessage>) => {
    if (data.keeper) setKeeper(data.keeper);
    else if (keeperTab === tab) announcements.postMessage({ keeper: tab } satisfies KeeperMessage);
  };

  ownChannel.onmessage = ({ data }: MessageEvent<RequestMessage | ResponseMessage>) => {
    if ('question' in data) void serveOtherTab(data);
    else settle(data);
  };

  function settle({ number, result, error }: ResponseMessage) {
    const pending = pendingRequests.get(number);
    pendingRequests.delete(number);
    if (error) pending?.reject(Object.assign(new Error(error.message), { name: error.name }));
    else pending?.resolve(result);
  }

  const otherTabs = new Map<string, BroadcastChannel>();

  async function serveOtherTab({ question: request, asker: requester }: RequestMessage) {
    const { tab: otherTab, number } = requester;
    if (!otherTabs.has(otherTab)) connectToTab(otherTab);
    const response: ResponseMessage = await handleRequest(request, requester).then(
      (result) => ({ number, result }),
      ({ name, message }: Error) => ({ number, error: { name, message } }),
    );
    otherTabs.get(otherTab)?.postMessage(response);
  }

  function connectToTab(otherTab: string) {
    otherTabs.set(otherTab, openTabChannel(otherTab));
    // That tab holds its lock until it closes.
    void withCrossTabLock(getLockName(otherTab), async () => {
      otherTabs.get(otherTab)?.close();
      otherTabs.delete(otherTab);
      closedTabChannel.send(null);
    });
  }

  /** Without its lock, this tab would look closed to the keeper, so it sends no requests before. */
  let hasTabLock = false;
  void withCrossTabLock(getLockName(tab), () => {
    hasTabLock = true;
    announcements.postMessage({ keeper: null } satisfies KeeperMessage);
    return holdForever();
  });

  void withCrossTabLock(KEEPER_LOCK, () => {
    keeperTab = tab;
    onKeeper();
    for (const [number, { request, resolve, reject }] of pendingRequests) {
      handleRequest(request, toRequestingTab(number)).then(resolve, reject);
    }
    pendingRequests.clear();
    announcements.postMessage({ keeper: tab } satisfies KeeperMessage);
    closedTabChannel.send(null);
    return holdForever();
  });

  return (request: SqlRequest): Promise<unknown> => {
    if (keeperTab === tab) return handleRequest(request, null);
    return new Promise((resolve, reject) => {
      const number = ++lastNumber;
      const pending = { request, wasSent: false, resolve, reject };
      pendingRequests.set(number, pending);
      sendToKeeper(number, pending);
    });
  };
}
