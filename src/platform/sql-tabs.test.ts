import { readFile } from 'node:fs/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { createEngineLoader, EngineDb } from './sql-engine';
import type { StatementResult } from './sql-raw-db';
import { createSqlRequestHandler } from './sql-requests';
import { shareAmongTabs } from './sql-tabs';
import { DATA_CHANGED_ERROR } from './sql-types';

vi.mock('./cross-tab-lock', async () => {
  const { withCrossTabLock } = await import('./cross-tab-lock.web');
  const withLock = (name: string, task: () => Promise<unknown>) =>
    withCrossTabLock(name, task).catch(() => {}); // closed tabs lose their locks
  return { withCrossTabLock: withLock };
});
// Loads the engine of the web app from its file.
vi.mock('../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm', () => ({ default: 'engine' }));
vi.stubGlobal('fetch', async () => {
  const engine = await readFile('node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm');
  return new Response(engine, { headers: { 'content-type': 'application/wasm' } });
});

/** The channels of the tab that is being opened. */
let channels: BroadcastChannel[] = [];
vi.stubGlobal(
  'BroadcastChannel',
  class extends BroadcastChannel {
    constructor(name: string) {
      super(name);
      channels.push(this);
    }
  },
);

/** The content of the file, whichever tab has it open. */
let file: EngineDb;

beforeAll(async () => {
  const { sqlite } = await createEngineLoader((module) => MemoryVFS.create('memory', module))();
  file = new EngineDb(sqlite, await sqlite.open_v2(':memory:'));
  await file.exec('CREATE TABLE texts (text)');
});

const never = () => new Promise<never>(() => {});

/** Opens a tab that can be closed completely at any moment. */
function openTab() {
  let isClosed = false;
  let closesAfterNextRequest = false;
  const ownChannels: BroadcastChannel[] = [];
  channels = ownChannels;
  const { promise: becameKeeper, resolve: handleKeeper } = Promise.withResolvers<void>();
  const handleRequest = createSqlRequestHandler({ get: async () => file } as unknown as Parameters<
    typeof createSqlRequestHandler
  >[0]);

  async function close() {
    closesAfterNextRequest = false;
    isClosed = true;
    for (const channel of ownChannels) channel.close();
    const { held = [] } = await navigator.locks.query();
    const lock = held.find(({ name }) => name === 'kestrup-databases');
    if (lock) await navigator.locks.request(lock.name!, { steal: true }, async () => {});
  }
  const sendRequest = shareAmongTabs(async (...args) => {
    if (isClosed) return never();
    const result = await handleRequest(...args);
    if (closesAfterNextRequest) await close();
    return isClosed ? never() : result;
  }, handleKeeper);
  return {
    runSql: (sql: string, options?: object) =>
      sendRequest({ call: 'ask', args: ['file', [[sql]], options] }) as Promise<StatementResult[]>,
    /** Resolves when this tab has taken over the databases. */
    becameKeeper,
    /** Closes the tab after it has executed its next request, but before it responds. */
    closeBeforeResponse() {
      closesAfterNextRequest = true;
    },
  };
}

const readTexts = async () =>
  (await file.runBatch([['SELECT text FROM texts ORDER BY rowid']]))[0]!.rows.flat();

test('a tab’s request is executed exactly once, even if the tab with the databases closes before it can respond', async () => {
  const first = openTab();
  await first.becameKeeper;
  const [second, third] = [openTab(), openTab()];
  const insert = (text: string) => `INSERT INTO texts VALUES ('${text}')`;
  expect(await second.runSql(insert('a'))).toMatchObject([{ changes: 1 }]);

  first.closeBeforeResponse();
  const results = await Promise.all([second.runSql(insert('b')), second.runSql(insert('c'))]);
  expect(results).toMatchObject([[{ changes: 1 }], [{ changes: 1 }]]);
  second.closeBeforeResponse();
  expect(await third.runSql(insert('d'))).toMatchObject([{ changes: 1 }]);
  expect(await readTexts()).toEqual(['a', 'b', 'c', 'd']);
});

test('a write based on outdated data is rejected, also from a tab with an older version of the app', async () => {
  const options = { transaction: true, seen: [[['SELECT 1'], '[[2]]']] };
  const request = openTab().runSql("INSERT INTO texts VALUES ('outdated')", options);
  await expect(request).rejects.toMatchObject({ name: DATA_CHANGED_ERROR });
  expect(await readTexts()).not.toContain('outdated');
});
